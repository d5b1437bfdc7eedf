import type { Peer } from '../../common/messages/peer.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { withDefaults } from '../../config/connections/connectionForm.ts';
import { getConnectionTemplate } from '../../config/connections/reverseEngineering.ts';
import { serializeTarget } from '../../config/registry/serializeTarget.ts';
import { getText } from '../../config/texts/getText.ts';
import type { SessionRequest } from '../../formats/databases/channels.ts';
import type { OpenDatabase, SessionSettings } from '../../formats/databases/service.ts';
import { type LongRun, runLong } from '../frame/longRun/longRun.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import { reverseEngineeringOptions } from '../store/reverseEngineeringOptions.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

export interface WantedSession extends Pick<SessionRequest, 'service' | 'log'> {
  readonly connection: ConnectionInfo;
  /** In milliseconds, in place of the person's time limit for reading. */
  readonly timeout?: number | undefined;
  /** In place of the person's options. */
  readonly settings?: Partial<SessionSettings>;
}

export type Steps = readonly (keyof OpenDatabase)[];

/** Connects, does one piece of work and disconnects, however that ends. */
export const withSession = <Result>(
  wanted: WantedSession,
  run: LongRun,
  work: (main: Peer, steps: Steps) => Promise<Result>,
): Thunk<Promise<Result>> =>
  async function withSessionAction(dispatch) {
    try {
      return await dispatch(watchSession(run, async (main) => work(main, await dispatch(openSession(wanted)))));
    } finally {
      // A cancel has closed the session already, and the window may have the next one by now.
      if (!run.signal.aborted) await dispatch(closeSession);
    }
  };

/** For a session that lasts while the person chooses: the caller closes it. */
export const openSession = ({ connection, timeout, settings, ...more }: WantedSession): Thunk<Promise<Steps>> =>
  function openSessionAction(_dispatch, getState, { host }) {
    const target = getTarget(getState());
    const { recordSampling, pagination, queryRequestTimeout, includeSystemCollection, includeEmptyCollection } =
      reverseEngineeringOptions.get(getState());
    const { applyToInstanceQueryRequestTimeout } = forwardEngineeringOptions.get(getState());

    return host.main.request('databases:open', {
      ...more,
      connection: withDefaults(getConnectionTemplate(target, connection), connection),
      target: serializeTarget(target),
      settings: {
        recordSamplingSettings: recordSampling,
        pagination,
        queryRequestTimeout: timeout ?? queryRequestTimeout,
        applyToInstanceQueryRequestTimeout,
        includeSystemCollection,
        includeEmptyCollection,
        ...settings,
      },
    });
  };

export const closeSession: Thunk<Promise<void>> = function closeSessionAction(_dispatch, _getState, { host }) {
  return host.main.request('databases:close');
};

/** Steps of the session as part of a long run: it shows their progress, and its cancel ends the session. */
export const watchSession = <Result>(
  { signal, report }: LongRun,
  work: (main: Peer) => Promise<Result>,
): Thunk<Promise<Result>> =>
  async function watchSessionAction(dispatch, _getState, { host: { main } }) {
    signal.throwIfAborted();
    const cancel = () => void dispatch(closeSession);
    const stopListening = main.listen('databases:progress', ({ container = '', entity = '', message, fraction }) =>
      report({ message, fraction, row: { container, entity, message } }),
    );
    const stopShowing = dispatch(showSignIns);
    signal.addEventListener('abort', cancel);
    try {
      return await work(main);
    } finally {
      stopListening();
      stopShowing();
      signal.removeEventListener('abort', cancel);
    }
  };

/** While the person signs in in their browser, a dialog says so. Its cancel ends the session. */
const showSignIns: Thunk<() => void> = function showSignInsAction(dispatch, _getState, { host: { main } }) {
  const title = getText('MODAL_WINDOW___BROWSER_AUTH_FLOW_TITLE');
  const message = getText('MODAL_WINDOW___FINISH_AUTH_IN_BROWSER');
  let hide: (() => void) | undefined;
  const wait = ({ signal }: LongRun) => {
    signal.addEventListener('abort', () => void dispatch(closeSession));
    return new Promise<void>((resolve) => (hide = resolve));
  };

  const stopListening = main.listen('databases:signingIn', (isSigningIn) => {
    hide?.();
    if (isSigningIn) void dispatch(runLong({ title, message }, wait));
  });
  return () => {
    stopListening();
    hide?.();
  };
};
