import type { CredentialAnswer, CredentialQuestion, Credentials } from '../../../common/git/channels.ts';
import { createGitError } from '../../../common/git/errorCodes.ts';
import { parseRemoteAddress } from '../../../common/git/remoteAddress.ts';
import { withAskpass } from './askpassServer.ts';
import { readQuestion, type AskedFor } from './readQuestion.ts';

/** How one operation gets past the locks of a remote. */
export interface Login {
  /** Nobody is asked where this is missing: the work goes on in the background. */
  readonly ask?: ((question: CredentialQuestion) => Promise<CredentialAnswer | undefined>) | undefined;
  /** Tried first, once, and only at this host. */
  readonly sent?: (Credentials & { readonly host: string }) | undefined;
  readonly passphrases?: PassphraseStore | undefined;
}

/** Of the keys whose passphrase the person wants to type but once. */
export interface PassphraseStore {
  readonly get: (keyPath: string) => string | undefined;
  readonly set: (keyPath: string, passphrase: string | undefined) => Promise<void>;
}

export interface Attempt {
  readonly environment: NodeJS.ProcessEnv;
  readonly isWaitingForPerson: () => boolean;
}

/**
 * Runs a command that may need a login. After a wrong password it runs again, as often as the person answers; and once
 * more after an attempt in which nobody was asked, since git has then dropped the stale password that it had stored.
 */
export const withLogin = async <Result>(
  login: Login,
  command: (attempt: Attempt) => Promise<Result>,
): Promise<Result> => {
  const progress = { isSentUsed: false, wasRepeatedUnasked: false };
  for (let errorMessage: string | undefined; ;) {
    const attempt = createAttempt({ login, errorMessage, progress });
    try {
      const result = await withAskpass(attempt.answer, (environment) =>
        command({ environment, isWaitingForPerson: attempt.isWaitingForPerson }),
      );
      await attempt.keep();
      return result;
    } catch (error) {
      if (attempt.isCancelled()) {
        throw createGitError('authCanceledByUser', 'Auth credentials prompt is silent or canceled by user');
      }
      const { message } = error as Error;
      if (!message.includes('Authentication failed')) throw error;
      attempt.forget();
      if (!attempt.wasAnswered()) {
        if (progress.wasRepeatedUnasked) throw error;
        progress.wasRepeatedUnasked = true;
      }
      errorMessage = message;
    }
  }
};

/**
 * What has worked since the application started, by address and user, or by key. A pull alone asks the server twice,
 * and not every git has a store of its own.
 */
const remembered = new Map<string, Credentials>();

interface AttemptWords {
  readonly login: Login;
  readonly errorMessage: string | undefined;
  readonly progress: { isSentUsed: boolean };
}

const createAttempt = ({ login, errorMessage, progress }: AttemptWords) => {
  let [isCancelled, wasAnswered, waiting] = [false, false, 0];
  /** By address or key. Git asks for user and password one after the other, which are one question to the person. */
  const given = new Map<string, Credentials & { isUsed: boolean }>();
  const toSave = new Map<string, string>();

  const askPerson = async (question: CredentialQuestion): Promise<CredentialAnswer | undefined> => {
    waiting++;
    const answer = await login.ask?.(question).catch(() => undefined);
    waiting--;
    if (answer) wasAnswered = true;
    else isCancelled = true;
    return answer;
  };

  const findKnown = (question: SecretQuestion): Credentials | undefined => {
    const key = keyOf(question);
    if (question.kind === 'sshPassphrase') {
      const passphrase = login.passphrases?.get(key);
      return passphrase === undefined ? remembered.get(key) : { username: '', password: passphrase };
    }
    if (progress.isSentUsed || !isMeantFor(login.sent, question.url)) return remembered.get(key);
    progress.isSentUsed = true;
    return login.sent;
  };

  const askForSecret = async (question: SecretQuestion, lastError = errorMessage): Promise<Credentials | undefined> => {
    const answer = await askPerson({ ...question, ...(lastError && { errorMessage: lastError }) });
    if (!answer || 'isHostTrusted' in answer) return undefined;
    if ('password' in answer) return answer;
    if (answer.saveSSHPassphrase) toSave.set(keyOf(question), answer.passphrase);
    return { username: '', password: answer.passphrase };
  };

  const getSecret = async (question: SecretQuestion): Promise<(Credentials & { isUsed: boolean }) | undefined> => {
    const isOfUser = (found: Credentials | undefined) =>
      question.kind !== 'login' || question.username === undefined || found?.username === question.username;
    const before = given.get(keyOf(question));
    if (before && !before.isUsed && isOfUser(before)) return before;

    const known = before ? undefined : findKnown(question);
    // A server for ssh asks three times before it refuses.
    const found =
      known && isOfUser(known) ? known : await askForSecret(question, before && 'Permission denied, please try again.');
    if (!found) return undefined;
    const next = { ...found, isUsed: false };
    given.set(keyOf(question), next);
    return next;
  };

  const respond = async ({ wants, question }: AskedFor): Promise<string> => {
    if (question.kind === 'sshHost') return (await askPerson(question)) ? 'yes' : 'no';
    const secret = await getSecret(question);
    if (wants === 'username' || !secret) return secret?.username ?? '';
    secret.isUsed = true;
    return secret.password;
  };

  return {
    /** After a refusal, all further questions get an empty answer: git then says that the login has failed. */
    answer: async (text: string): Promise<string> => {
      const asked = readQuestion(text);
      return asked && !isCancelled ? respond(asked) : '';
    },
    isWaitingForPerson: () => waiting > 0,
    isCancelled: () => isCancelled,
    wasAnswered: () => wasAnswered,
    keep: async () => {
      for (const [key, { username, password }] of given) remembered.set(key, { username, password });
      for (const [keyPath, passphrase] of toSave) await login.passphrases?.set(keyPath, passphrase);
    },
    forget: () => given.forEach((_, key) => remembered.delete(key)),
  };
};

/** A token is for one server; another remote may ask first. */
const isMeantFor = (sent: Login['sent'], url: string): boolean =>
  sent !== undefined && parseRemoteAddress(`${url.replace(/\/*$/, '')}/`)?.host === sent.host;

type SecretQuestion = Exclude<CredentialQuestion, { readonly kind: 'sshHost' }>;

const keyOf = (question: SecretQuestion): string => (question.kind === 'login' ? question.url : question.keyPath);
