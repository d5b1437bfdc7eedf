import { shortenList } from '../../common/shortenList.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { ApplyResult, ResultTable } from '../../formats/databases/service.ts';
import { type Applied, writeApplyRequests } from '../../formats/scripts/applyRequests.ts';
import { type WantedSession, withSession } from '../connections/session.ts';
import { type LongRun, type Progress, runLong } from '../frame/longRun/longRun.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { runScripts, type ScriptChoice } from './scriptRun.ts';

export interface Applying {
  readonly choice: ScriptChoice;
  readonly applied: Applied;
  readonly connection: ConnectionInfo;
  /** Chooses one of several databases that a plugin lists. Without this, the connection has to name one. */
  readonly chooseDatabase?: (databases: readonly string[]) => Promise<string>;
}

export interface ApplyOutcome {
  readonly warnings: readonly string[];
  /** What stays on the server as it was, though nothing has failed. */
  readonly remarks: readonly string[];
  /** The service's own table, or else the steps that were taken. */
  readonly table: ResultTable;
  readonly hasOwnTable: boolean;
}

/** Writes a script and has a server carry it out. After a cancel it answers with nothing; what was sent by then stays done. */
export const applyScript = ({
  choice,
  applied,
  connection,
  chooseDatabase,
}: Applying): Thunk<Promise<ApplyOutcome | undefined>> =>
  function applyScriptAction(dispatch, getState, { host: { unattended } }) {
    const target = getTarget(getState());
    const columns = { message: getTargetText(target, 'PROGRESS_BAR___MESSAGE') };

    const apply = async ({ signal, report: show }: LongRun): Promise<ApplyOutcome> => {
      const rows: ResultTable['rows'][number][] = [];
      const report = ({ message = '', fraction }: Progress) => {
        rows.push({ message });
        show({ fraction, row: { message } });
      };
      // These are the options of a panel, so that statements and samples stay apart.
      const options = { ...choice.options, origin: 'ui', isAppliedByCommand: unattended !== undefined } as const;
      // In a window, the panel shows these warnings already.
      const warn = unattended?.warn;
      const requests = await dispatch(
        runScripts({ ...choice, options }, { signal }, (request) => writeApplyRequests({ ...request, warn }, applied)),
      );
      if (requests.length === 0) throw new Error(getTargetText(target, 'SCRIPTS___NOTHING_ACTIVE'));

      report({ message: getTargetText(target, 'APPLYING___CONNECTING') });
      const results: (ApplyResult | undefined)[] = [];
      await dispatch(
        withSession(getApplySession(getState(), connection), { signal, report }, async (main, steps) => {
          const databases =
            chooseDatabase && steps.includes('listDatabases') ? await main.request('databases:listDatabases') : [];
          const database = databases.length > 1 ? await chooseDatabase?.(databases) : databases[0];
          for (const request of requests) {
            report({ message: getTargetText(target, 'APPLYING___WAITING') });
            results.push(await main.request('databases:apply', { ...request, database }));
          }
          main.push('log:write', {
            log: 'forwardEngineering',
            kind: 'info',
            title: getTargetText(target, 'APPLYING___DONE'),
            data: results.map((each) => each?.warnings),
          });
        }),
      );
      const tables = results.flatMap((result) => result?.table ?? []);
      const names = shortenList(results.flatMap((result) => result?.keptIndexes ?? [])).join(', ');
      const isCommand = choice.options?.origin === 'terminal';
      return {
        warnings: results.flatMap((result) => result?.warnings ?? []),
        remarks: [
          ...results.flatMap((result) => result?.remarks ?? []),
          ...(names ? [getTargetText(target, 'APPLYING___KEPT_INDEXES', { names })] : []),
          ...(names && isCommand ? [getTargetText(target, 'APPLYING___KEPT_INDEXES_OPTION')] : []),
        ],
        hasOwnTable: tables.length > 0,
        table: tables[0] ? { ...tables[0], rows: tables.flatMap((each) => each.rows) } : { columns, rows },
      };
    };

    return dispatch(runLong({ title: getApplyTitle(getState()), columns }, apply));
  };

export const getApplyTitle = (state: WindowState): string =>
  getText('PROGRESS_BAR___APPLY_TO_INSTANCE_PROCESS', {
    target: String(state.mainModel.dbVendor || getTarget(state).target.name),
  });

/** A plugin applies scripts with other code than it reads with. */
export const getApplySession = (state: WindowState, connection: ConnectionInfo): WantedSession => ({
  connection,
  log: 'forwardEngineering',
  timeout: forwardEngineeringOptions.get(state).applyToInstanceQueryRequestTimeout,
  ...(getTarget(state).target.pluginPath && { service: 'pluginScripts' }),
});
