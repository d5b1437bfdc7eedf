/*
 * Runs the plugin dialog: it holds the chosen tab and the filter, while usePlugins holds the lists
 * and carries out operations. A tab gets the lists as props and returns work through run. After
 * each operation the lists are read again, unless the operation brought the new target that the
 * dialog was opened for; then the dialog closes.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { PluginsOverview } from '../../common/channels/plugins.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWindowStore, useWording } from '../frame/hooks.tsx';
import { Tabs } from '../frame/panes/Tabs.tsx';
import type { Thunk } from '../store/store.ts';
import { AvailablePlugins } from './AvailablePlugins.tsx';
import { installPluginFromZip } from './changePlugins.ts';
import { InstalledPlugins } from './InstalledPlugins.tsx';
import { getOffer, getPluginsOverview, type Offer, type PluginManagerRequest } from './pluginManager.ts';
import { SearchInput } from '../look/SearchInput.tsx';
import './plugins.css';

/** What the tabs get: they show the lists, and hand back what a person wants done. */
export interface PluginTabProps {
  readonly overview: PluginsOverview;
  /** Absent until the registry has answered. */
  readonly offer: Offer | undefined;
  /**
   * As typed; matchesFilter trims it and ignores case.
   */
  readonly filter: string;
  /** Afterwards, and without an operation at once, the lists are read again. */
  readonly run: (operation?: Thunk<Promise<void>>) => void;
}

export const PluginManager = ({ request, onAnswer }: DialogProps<PluginManagerRequest, void>) => {
  const wording = useWording();
  // The request only sets the first tab; afterwards the person's choice holds.
  const [tab, setTab] = useState(request.tab);
  const [filter, setFilter] = useState('');
  // Only a request with endsWithNewTarget lets a new target close the dialog.
  const { overview, offer, run } = usePlugins(request.endsWithNewTarget ? onAnswer : undefined);
  const Tab = tab === 'installed' ? InstalledPlugins : AvailablePlugins;

  // Until the overview is read, installing from a file is disabled, but the note that it is
  // forbidden waits for an explicit false. The list is keyed by tab, so each switch builds it anew
  // and scrolling starts at the top.
  return (
    <Modal
      title={getTargetText(wording, 'PLUGIN_MANAGER___TITLE')}
      width={640}
      onCancel={onAnswer}
      footer={
        <>
          <button
            type="button"
            className="button"
            disabled={!overview?.canInstall}
            onClick={() => {
              // The new plugin appears on this tab.
              setTab('installed');
              run(installPluginFromZip);
            }}
          >
            {getTargetText(wording, 'MODAL_WINDOW___INSTALL_FROM_ZIP_FILE')}
          </button>
          {overview?.canInstall === false && (
            <span className="secondary">{getTargetText(wording, 'PLUGIN_MANAGER___FORBIDDEN')}</span>
          )}
          <button type="button" className="button push" onClick={() => onAnswer()}>
            {getTargetText(wording, 'MODAL_WINDOW___CLOSE')}
          </button>
        </>
      }
    >
      <div className="modal-body plugin-manager">
        <div className="modal-tools">
          <Tabs
            tabs={tabs.map(([id, text]) => ({ id, text: getTargetText(wording, text) }))}
            shown={tab}
            onShow={setTab}
          />
          <SearchInput
            className="push"
            label={getTargetText(wording, 'PLUGIN_MANAGER___FIND')}
            value={filter}
            onChange={setFilter}
          />
        </div>
        <div key={tab} className="scroll plugin-list" role="tabpanel">
          {overview && <Tab overview={overview} offer={offer} filter={filter} run={run} />}
        </div>
      </div>
    </Modal>
  );
};

const tabs = [
  ['installed', 'MODAL_WINDOW___PLUGIN_MANAGER_TAB_INSTALLED'],
  ['available', 'MODAL_WINDOW___PLUGIN_MANAGER_TAB_AVAILABLE'],
] as const;

/** The lists as they are on disk and in the registry. */
const usePlugins = (onNewTarget?: () => void) => {
  const { dispatch, getState } = useWindowStore();
  const [overview, setOverview] = useState<PluginsOverview>();
  const [offer, setOffer] = useState<Offer>();
  // A disabled button would lose the keyboard's focus, so a second click is ignored instead.
  const isBusy = useRef(false);

  // Waits only for the overview, so run is free for the next operation even if the offer is still
  // on its way.
  const refresh = useCallback(async () => {
    // The registry may be slow: what is installed doesn't wait for it.
    void dispatch(getOffer).then(setOffer);
    setOverview(await dispatch(getPluginsOverview));
  }, [dispatch]);
  useEffect(() => void refresh(), [refresh]);

  const run = async (operation?: Thunk<Promise<void>>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    try {
      // Read before the operation, as the comparison below needs the earlier links.
      const before = getState().targets;
      if (operation) await dispatch(operation);
      // With links A and B before and A, B and C afterwards, C is new and onNewTarget runs in
      // place of a refresh. Removing or updating a plugin adds no link, so the lists are read
      // again.
      if (onNewTarget && [...getState().targets.keys()].some((link) => !before.has(link))) onNewTarget();
      else await refresh();
    } finally {
      // Also reached when an operation throws; otherwise every later click would be ignored.
      isBusy.current = false;
    }
  };
  // Drops the promise, so that buttons can call run without waiting.
  return { overview, offer, run: (operation?: Thunk<Promise<void>>) => void run(operation) };
};
