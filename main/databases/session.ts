import { createCancellation, isCancellation } from '../../common/cancellation.ts';
import type { LogRecord } from '../../common/channels/log.ts';
import { hidePassword } from '../../common/log/hidePassword.ts';
import type { AnswerOf, RequestWords } from '../../common/messages/channels.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { errorFromPlain, toPlainError, type PlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import type { SessionChannels, SessionRequest } from '../../formats/databases/channels.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { startEngineeringLog, writeEngineeringLog } from '../log/engineeringLog.ts';
import { startWorker } from '../processes/startWorker.ts';
import { getApplicationFacts } from '../applicationFacts.ts';
import { collectSecrets, type Secrets } from './secrets.ts';
import { answerSignIns } from './signIns.ts';

export interface Session {
  /**
   * Runs one step. It always ends with its answer, an error message or a cancellation, whatever server and plugin do.
   */
  step<Name extends keyof SessionChannels>(name: Name, ...words: RequestWords<Name>): Promise<AnswerOf<Name>>;
  answer(answer: Answer): void;
  /** The folder for files that the session fetches. It is removed with the session. */
  getFolder(): string;
  end(): Promise<void>;
}

type Answer = AnswerOf<'databases:question'>;

interface SessionStart {
  readonly request: SessionRequest;
  readonly window: Pick<Peer, 'push' | 'request'>;
  readonly findProxy: (address: string, wasRefused?: boolean) => Promise<string | undefined>;
  /**
   * Milliseconds to wait beyond the time limit of a request. A client that knows the limit itself gives a better
   * message.
   */
  readonly grace?: number;
}

/** Milliseconds that a service may take to close its connection. */
const timeToClose = 2000;

/**
 * Starts a process for one connection. All its answers and logs pass through here, where the connection's secrets are
 * masked.
 */
export const startSession = ({ request, window, findProxy, grace = 10_000 }: SessionStart): Session => {
  const secrets = collectSecrets(request);
  const { hide, addSecrets, cleanAnswer } = secrets;
  const log = startLog(request, secrets);
  const worker = startWorker({ name: 'databaseWorker', runsForeignCode: true, log });
  const ended = Promise.withResolvers<never>();
  ended.promise.catch(() => {});
  // Created here and not by the worker, which may be killed at any moment.
  const folder = createTemporaryFolder('cloud');
  const stop = (reason: Error) => {
    ended.reject(reason);
    worker.close();
    folder.remove();
  };

  const clock = createClock(request.settings.queryRequestTimeout + grace, stop);
  const { waitForPerson } = clock;

  let answer: ((answer: Answer) => void) | undefined;
  let isApplying = false;
  let isOver = false;
  let whyClosed: Error | undefined;
  worker.onClose((reason) => (whyClosed = reason));
  worker.listen('databases:progress', (progress) => {
    // The window may already have its next session.
    if (isOver) return;
    clock.restart();
    window.push('databases:progress', hide(progress));
  });
  worker.answer('databases:findProxy', ({ address, wasRefused }) => waitForPerson(findProxy(address, wasRefused)));
  worker.answer('databases:question', (question) => {
    if (isOver) throw createCancellation();
    window.push('databases:question', question);
    return waitForPerson(new Promise<Answer>((resolve) => (answer = resolve)));
  });
  worker.answer('databases:trustServer', (server) => waitForPerson(window.request('databases:trustServer', server)));
  answerSignIns({ worker, window, waitForPerson, addSecrets });

  // A cancel and the request that was waiting both end the session. A plugin may fail when it is told to disconnect
  // twice, and the first time would be cut short.
  let ending: Promise<void> | undefined;
  const end = async () => {
    isOver = true;
    // A cancelled script must stop at once.
    if (isApplying) return stop(createCancellation());
    // After a cancelled read, the plugin still disconnects: the server would keep its session open.
    ended.reject(createCancellation());
    const limit = setTimeout(worker.close, timeToClose);
    await worker.request('databases:close').catch(() => {});
    clearTimeout(limit);
    stop(createCancellation());
  };

  return {
    getFolder: folder.get,
    step: async (name, ...words) => {
      const title = titles[name] ?? name.replace(/.*:/, '');
      log({ kind: 'info', title, data: name === 'databases:open' ? request.connection : '' });
      isApplying = name === 'databases:apply';
      try {
        return cleanAnswer(
          name,
          await clock.waitForServer(Promise.race([ended.promise, worker.request(name, ...words)])),
        );
      } catch (thrown) {
        const error = hide(hidePassword(toPlainError(thrown)) as PlainError);
        if (isCancellation(thrown)) throw thrown;
        log({ kind: 'error', data: error });
        const died = getText('DATABASE_SESSION___DIED');
        throw errorFromPlain(thrown === whyClosed ? { ...error, message: died } : error);
      } finally {
        isApplying = false;
      }
    },
    answer: (given) => answer?.(given),
    end: () => (ending ??= end()),
  };
};

/** People look for these records in the log, and name them when they ask for help. */
const titles: Partial<Record<keyof SessionChannels, string>> = {
  'databases:test': 'Test connection',
  'databases:parseConnectionString': 'Parsing connection string by calling parseConnectionString',
  'databases:listDatabases': 'Retrieving databases by calling getDatabases',
  'databases:listDocumentKinds': 'Retrieving databases by calling getDocumentKinds',
  'databases:listEntities': 'Retrieving databases and tables information by calling getDbCollectionsNames',
  'databases:listVersions': 'Retrieving data by calling getDBCollectionVersions',
};

/** A timer that runs while a step waits for the server, but not while the server waits for the person. */
const createClock = (patience: number, onSilence: (reason: Error) => void) => {
  const silence = getText('DATABASE_SESSION___SILENT', { seconds: Math.round(patience / 1000) });
  const waiting = { server: 0, person: 0 };
  let timer: NodeJS.Timeout | undefined;
  const restart = () => {
    clearTimeout(timer);
    if (waiting.server > 0 && waiting.person === 0)
      timer = setTimeout(() => onSilence(new Error(silence)), Math.min(patience, 2 ** 31 - 1));
  };
  const waitFor =
    (whom: keyof typeof waiting) =>
    <Result>(answer: Promise<Result>): Promise<Result> => {
      waiting[whom] += 1;
      restart();
      return answer.finally(() => {
        waiting[whom] -= 1;
        restart();
      });
    };
  return {
    restart,
    waitForServer: waitFor('server'),
    waitForPerson: waitFor('person'),
  };
};

const startLog = ({ target, log }: SessionRequest, { hide, hiddenKeys }: Secrets) => {
  const name = log ?? 'reverseEngineering';
  const run = { appTarget: target.target.link, pluginVersion: target.plugin?.version };
  startEngineeringLog(name, { ...run, ...getApplicationFacts() });

  return (record: LogRecord): void =>
    writeEngineeringLog(name, { ...hide(record), hiddenKeys: [...hiddenKeys, ...(record.hiddenKeys ?? [])] });
};
