import { createCancellation, isCancellation } from '../../common/cancellation.ts';
import type { LogRecord } from '../../common/channels/log.ts';
import { hidePassword } from '../../common/log/hidePassword.ts';
import { createTextHider } from '../../common/log/hideTexts.ts';
import type { AnswerOf, RequestWords } from '../../common/messages/channels.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { errorFromPlain, toPlainError, type PlainError } from '../../common/messages/plainError.ts';
import { isEqual, pickBy } from '../../common/records.ts';
import { listSecretKeys, listSecrets } from '../../config/connections/connectionForm.ts';
import { getConnectionTemplate, getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import { getText } from '../../config/texts/getText.ts';
import type { SessionChannels, SessionRequest } from '../../formats/databases/channels.ts';
import type { ReadResult } from '../../formats/reading/reader.ts';
import { startEngineeringLog, writeEngineeringLog } from '../log/engineeringLog.ts';
import { startWorker } from '../processes/startWorker.ts';
import { readApplicationVersion } from '../version.ts';

export interface Session {
  /** Ends with its answer, with a sentence or with a cancellation, whatever server and plugin do. */
  step<Name extends keyof SessionChannels>(name: Name, ...words: RequestWords<Name>): Promise<AnswerOf<Name>>;
  withoutSecrets(result: ReadResult): ReadResult;
  answer(answer: Answer): void;
  end(): Promise<void>;
}

type Answer = AnswerOf<'databases:question'>;

interface SessionStart {
  readonly request: SessionRequest;
  readonly window: Pick<Peer, 'push'>;
  readonly findProxy: (address: string, wasRefused?: boolean) => Promise<string | undefined>;
  /** In milliseconds, beyond the time limit of a request: a client that knows that limit gives the better sentence. */
  readonly grace?: number;
}

/** In milliseconds: how long a service may take to say goodbye. */
const timeToClose = 2000;

/** A process for one connection. All that it says passes here, where the connection's secrets are taken out. */
export const startSession = ({ request, window, findProxy, grace = 10_000 }: SessionStart): Session => {
  const { hide, log } = createLog(request);
  const worker = startWorker({ name: 'databaseWorker', runsForeignCode: true, log });
  const ended = Promise.withResolvers<never>();
  ended.promise.catch(() => {});
  const stop = (reason: Error) => {
    ended.reject(reason);
    worker.close();
  };

  const patience = request.settings.queryRequestTimeout + grace;
  const silence = getText(undefined, 'DATABASE_SESSION___SILENT', { seconds: Math.round(patience / 1000) });
  let waiting = 0;
  let timer: NodeJS.Timeout | undefined;
  let answer: ((answer: Answer) => void) | undefined;
  const restartClock = () => {
    clearTimeout(timer);
    if (waiting > 0 && !answer) timer = setTimeout(() => stop(new Error(silence)), Math.min(patience, 2 ** 31 - 1));
  };

  let whyClosed: Error | undefined;
  worker.onClose((reason) => (whyClosed = reason));
  worker.listen('databases:progress', (progress) => {
    restartClock();
    window.push('databases:progress', hide(progress));
  });
  worker.answer('databases:findProxy', ({ address, wasRefused }) => findProxy(address, wasRefused));
  worker.answer('databases:question', async (question) => {
    const given = await new Promise<Answer>((resolve) => {
      answer = resolve;
      restartClock();
      window.push('databases:question', question);
    });
    answer = undefined;
    restartClock();
    return given;
  });

  return {
    withoutSecrets: (result) => withoutSecrets(result, hide),
    step: async (name, ...words) => {
      log({ kind: 'info', title: name.replace(/.*:/, ''), data: name === 'databases:open' ? request.connection : '' });
      waiting += 1;
      restartClock();
      try {
        return await Promise.race([ended.promise, worker.request(name, ...words)]);
      } catch (thrown) {
        const error = hide(hidePassword(toPlainError(thrown)) as PlainError);
        if (isCancellation(thrown)) throw thrown;
        log({ kind: 'error', data: error });
        const died = getText(undefined, 'DATABASE_SESSION___DIED');
        throw errorFromPlain(thrown === whyClosed ? { ...error, message: died } : error);
      } finally {
        waiting -= 1;
        restartClock();
      }
    },
    answer: (given) => answer?.(given),
    end: async () => {
      // What is cancelled must not go on, least of all a script.
      if (waiting > 0) return stop(createCancellation());
      ended.reject(createCancellation());
      const limit = setTimeout(worker.close, timeToClose);
      await worker.request('databases:close').catch(() => {});
      clearTimeout(limit);
      worker.close();
    },
  };
};

/** Only what is said of the server is looked at: a table may well be called like a poor password. */
const withoutSecrets = (
  { parts, warnings, ...more }: ReadResult,
  hide: <Value>(value: Value) => Value,
): ReadResult => ({
  ...more,
  parts: { ...parts, modelProperties: pickBy(parts.modelProperties, (value) => isEqual(hide(value), value)) },
  warnings: hide(warnings),
});

const createLog = ({
  connection,
  target,
  log: name = 'reverseEngineering' as const,
}: Omit<SessionRequest, 'log'> & Pick<LogRecord, 'log'>) => {
  const template = getConnectionTemplate(target);
  const hiddenKeys = [
    ...listSecretKeys(template),
    ...(getDatabaseConfig(target).hiddenKeys ?? []),
    'sharedAccessSignature',
  ];
  const hide = createTextHider(listSecrets(template, connection, hiddenKeys));
  const appVersion = readApplicationVersion().text;
  startEngineeringLog(name, { appVersion, appTarget: target.target.link, pluginVersion: target.plugin?.version });

  const log = (record: LogRecord): void =>
    writeEngineeringLog(name, { ...hide(record), hiddenKeys: [...hiddenKeys, ...(record.hiddenKeys ?? [])] });
  return { hide, log };
};
