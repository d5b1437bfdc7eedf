/*
 * Edits one connection on the tabs of its template and answers with the result; storing it is left
 * to the caller. `useConnectionForm` keeps the values and judges them, and `Inputs` draws those of
 * the shown tab. Saving and testing both pass through `isComplete` first, and both use the
 * connection with its name filled in.
 */
import { useState } from 'react';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { listAddresses } from '../../config/connections/connectionForm.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { UnsavedButtons } from '../frame/dialogs/UnsavedButtons.tsx';
import { useLeaving } from '../frame/dialogs/useLeaving.tsx';
import { HelpButton } from '../frame/help/HelpButton.tsx';
import { Tabs } from '../frame/panes/Tabs.tsx';
import type { SettingsRequest } from './chooseConnection.ts';
import { Inputs } from './Inputs.tsx';
import { TestButton } from './TestButton.tsx';
import { useConnectionForm } from './useConnectionForm.ts';

/** The form of one connection. */
export const SettingsDialog = ({
  request: { role, getConnection },
  onAnswer,
}: DialogProps<SettingsRequest, ConnectionInfo>) => {
  const { template } = role;
  const [shownTab, showTab] = useState(0);
  const form = useConnectionForm(template, getConnection);
  // An empty name counts as missing too. With no name and the host db1 the connection is called
  // "db1", and without a host it gets the text for a new one.
  const name = form.finished.name || listAddresses(template, form.finished)[0]?.host || getText('CONNECTIONS___NEW');
  // The name is added only here, so the input for it stays empty while the person types.
  const finished = { ...form.finished, name };
  // Closing the window goes through `leave`, and while `isAsking` is set the footer holds the
  // question about unsaved changes. The cancel button answers directly.
  const { isAsking, leave } = useLeaving(form.isChanged, onAnswer);
  const action = getText('MODAL_WINDOW___SAVE');

  const isComplete = () => {
    const faults = form.judge();
    // Moves to the first tab with a fault only if the shown one has none. With faults on tabs 1
    // and 2, tab 0 switches to 1, but tab 2 stays.
    if (faults[0] && !faults.some(({ tab }) => tab === shownTab)) showTab(faults[0].tab);
    return faults.length === 0;
  };

  // The `key` on the panel makes React build it anew for each tab. The inputs are keyed by index,
  // so otherwise local state could pass from one tab's field to another's.
  return (
    <Modal
      title={getText('MODAL_WINDOW___CONNECTION_SETTINGS')}
      width={580}
      onCancel={leave}
      onSubmit={() => isComplete() && onAnswer(finished)}
      footer={
        isAsking ? (
          <UnsavedButtons action={action} isReady onDiscard={onAnswer} />
        ) : (
          <ModalButtons action={action} onCancel={onAnswer}>
            <TestButton role={role} connection={finished} isComplete={isComplete} />
            <HelpButton url={role.helpUrl} />
          </ModalButtons>
        )
      }
    >
      <div className="modal-body connection-settings">
        <Tabs
          tabs={template.map(({ tab, lowerTab }, id) => ({ id, text: tab ?? lowerTab ?? '' }))}
          shown={shownTab}
          onShow={showTab}
        />
        <div key={shownTab} className="connection-form" role="tabpanel">
          <Inputs inputs={template[shownTab]?.structure ?? []} {...form.forInputs} />
        </div>
      </div>
    </Modal>
  );
};
