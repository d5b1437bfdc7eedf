/*
 * Shows the stored connections that fit a role and the open target, and answers its dialog with
 * the one the person connects to. `useConnections` reads the list, narrows it and holds the id of
 * the selected row; the dialog's buttons and the table both work on the object it returns, so a
 * selection made in one is seen by the other. Adding, editing, copying, removing and importing run
 * as store operations, after which the list is read again. Buttons, keys and double clicks lead to
 * the same few actions.
 */
import { useEffect, useId, useState, type KeyboardEvent } from 'react';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { listAddresses, listInputs, withoutLogin } from '../../config/connections/connectionForm.ts';
import { getText, type TextKey, findText } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import type { ListRole } from './chooseConnection.ts';
import { exportConnection } from './connectionFiles.ts';
import {
  addConnection,
  askAndRemove,
  copyConnection,
  editConnection,
  filterConnections,
  importIntoList,
} from './connectionList.ts';
import { listStoredConnections } from './storedConnections.ts';
import { TestButton } from './TestButton.tsx';

/** The stored connections of a target, and all that can be done with one. */
export const ConnectionsDialog = ({ request: role, onAnswer }: DialogProps<ListRole, ConnectionInfo>) => {
  const list = useConnections(role);
  const { connections, selected, actions } = list;
  const isReady = selected !== undefined && !selected.disabled;
  // Enter and a double click in the table call this without passing the main button, so the check
  // has to be made here too. A disabled connection can be selected and edited, but not answered.
  const connect = () => isReady && onAnswer(selected);
  // Without an `act` the button is disabled, so callers pass undefined for what can't be done now.
  const button = (text: TextKey, act: (() => unknown) | undefined, tooltip?: TextKey) => (
    <button
      type="button"
      className="button"
      disabled={!act}
      title={tooltip && findText(undefined, tooltip)}
      onClick={() => void act?.()}
    >
      {findText(undefined, text)}
    </button>
  );
  // Gives undefined while nothing is selected, which `button` turns into a disabled button.
  // Otherwise the action is bound to the connection selected at this render.
  const onSelected = (act: (connection: ConnectionInfo) => unknown) => selected && (() => act(selected));

  return (
    <Modal
      title={role.title}
      width={820}
      onCancel={onAnswer}
      onSubmit={connect}
      footer={
        <ModalButtons action={role.action} isReady={isReady} onCancel={onAnswer}>
          <TestButton role={role} connection={selected} />
        </ModalButtons>
      }
    >
      <div className="modal-body connections">
        <div className="modal-tools">
          {button('MODAL_WINDOW___ADD', actions.add)}
          {button('MODAL_WINDOW___EDIT', onSelected(actions.edit))}
          {button('MODAL_WINDOW___COPY', onSelected(actions.copy))}
          {button('MODAL_WINDOW___DELETE', onSelected(actions.remove))}
          <span className="push" />
          {button('MODAL_WINDOW___IMPORT', actions.importFile, 'TOOLTIPS___IMPORT_CONNECTION')}
          {button('MODAL_WINDOW___EXPORT', onSelected(actions.exportFile), 'TOOLTIPS___EXPORT_CONNECTION')}
        </div>
        <div className="connection-list">
          {connections?.length === 0 && (
            <div className="connections-empty">
              <p className="secondary">{getText('CONNECTIONS___EMPTY')}</p>
              <button type="button" className="button" ref={focus} onClick={() => void actions.add()}>
                {getText('CONNECTIONS___ADD')}
              </button>
            </div>
          )}
          {Boolean(connections?.length) && <Table role={role} list={list} onConnect={connect} />}
        </div>
      </div>
    </Modal>
  );
};

/** The list is there a moment after its dialog. */
const focus = (element: HTMLElement | null) => element?.focus();

/**
 * Holds the raw list and the selected id, and derives the rest at each render. No copy of the
 * selected connection is kept, so after an edit the new values show as soon as the list has been
 * read again.
 */
const useConnections = (role: ListRole) => {
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget).target.link;
  const [stored, setStored] = useState<readonly ConnectionInfo[]>();
  const [selectedId, select] = useState(role.selectedId);
  // `void` keeps the promise from being returned, as React would take a returned value for the
  // clean-up of the effect.
  useEffect(() => void dispatch(listStoredConnections).then(setStored), [dispatch]);

  // Undefined until the first read is done. The dialog tells this from an empty list: while
  // loading it shows neither the table nor the hint to add a connection.
  const connections = stored && filterConnections(stored, role, target);
  // The list is read again even if the operation gave no connection, as a removal may have changed
  // it. It is set before the selection, so that the id of a new connection is found in it.
  const change = async (operation: Thunk<Promise<ConnectionInfo | undefined>>) => {
    const changed = await dispatch(operation);
    setStored(await dispatch(listStoredConnections));
    if (changed) select(changed.id);
  };

  const actions = {
    add: () => change(addConnection(role)),
    edit: (connection: ConnectionInfo) => change(editConnection(role, connection)),
    copy: (connection: ConnectionInfo) => change(copyConnection(role, connection)),
    remove: (connection: ConnectionInfo) => change(askAndRemove(connection)),
    importFile: () => change(importIntoList(role)),
    // Exporting leaves the list as it is, so it doesn't go through `change`.
    exportFile: (connection: ConnectionInfo) => dispatch(exportConnection(connection)),
  };
  // An id that is not in the list falls back to the first row. With rows a, b and c and b
  // selected, removing b selects a.
  return {
    connections,
    selected: connections?.find(({ id }) => id === selectedId) ?? connections?.[0],
    select,
    actions,
  };
};

interface TableProps {
  readonly role: ListRole;
  readonly list: ReturnType<typeof useConnections>;
  readonly onConnect: () => void;
}

/** The path is that in a storage, or the address of a service. */
const withoutAddressLogin = (text: string): string => (text.includes('://') ? withoutLogin(text) : text);

/**
 * The focus stays on the table itself, and `aria-activedescendant` names the current row. One key
 * handler therefore serves all rows.
 */
const Table = ({
  role: { title, template },
  list: { connections = [], selected, select, actions },
  onConnect,
}: TableProps) => {
  const id = useId();
  const inputs = listInputs(template);
  // The order is fixed, and a column is left out where the template has no input for it; the name
  // is always there. With name, host and port, the name gets 70 / 3, about 23%, the port 10% and
  // the host the rest.
  const columns = ['name', 'host', 'port', 'path', 'region', 'connectionType'].flatMap((key) => {
    const input = inputs.find(({ inputKeyword }) => inputKeyword === key);
    return input || key === 'name'
      ? [{ key, label: key === 'path' ? getText('CONNECTIONS___PATH') : (input?.inputLabel ?? key) }]
      : [];
  });
  // The address takes what is left.
  const getWidth = (key: string) =>
    key === 'host' || key === 'path' ? undefined : `${key === 'port' ? 10 : 70 / columns.length}%`;
  // A connection may have several addresses, and equal parts are shown once: hosts a and b, both
  // on port 27017, give "a, b" and "27017".
  const getCell = (connection: ConnectionInfo, key: string): string =>
    key === 'host' || key === 'port'
      ? [...new Set(listAddresses(template, connection).map((address) => address[key]))].join(', ')
      : withoutAddressLogin(String(connection[key] ?? ''));

  // Comparing by identity works because `selected` is taken from this same array.
  const current = connections.findIndex((each) => each === selected);
  // With `nearest` the list scrolls only if the row is not fully in view.
  useEffect(() => void document.getElementById(`${id}${current}`)?.scrollIntoView({ block: 'nearest' }), [id, current]);
  const onKeyDown = (event: KeyboardEvent) => {
    // Past either end there is no row, so the selection stays: from row 0, ArrowUp asks for index
    // -1 and gets the selected one again.
    const goTo = (index: number) => select((connections[index] ?? selected)?.id);
    const act = {
      ArrowDown: () => goTo(current + 1),
      ArrowUp: () => goTo(current - 1),
      Home: () => goTo(0),
      End: () => goTo(connections.length - 1),
      Enter: onConnect,
      Delete: () => selected && void actions.remove(selected),
    }[event.key];
    // Only the keys handled above lose their default, such as scrolling with the arrows. Tab still
    // leaves the table.
    if (act) event.preventDefault();
    act?.();
  };

  // `focus` is one function outside the component, so React calls it when the table appears and
  // not at each render. An inline function would take the focus back at every change.
  return (
    <table
      ref={focus}
      role="grid"
      aria-label={title}
      aria-activedescendant={`${id}${current}`}
      tabIndex={0}
      onKeyDown={onKeyDown}
    >
      <thead>
        <tr>
          {columns.map(({ key, label }) => (
            <th key={key} style={{ width: getWidth(key) }}>
              {label}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {connections.map((connection, index) => (
          <tr
            key={connection.id}
            id={`${id}${index}`}
            aria-selected={index === current}
            className={connection.disabled ? 'secondary' : undefined}
            onClick={() => select(connection.id)}
            onDoubleClick={onConnect}
          >
            {columns.map(({ key }) => (
              <td key={key} title={getCell(connection, key)}>
                {getCell(connection, key)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
};
