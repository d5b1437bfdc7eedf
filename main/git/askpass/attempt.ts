import type { CredentialAnswer, CredentialQuestion, Credentials } from '../../../common/git/channels.ts';
import { parseRemoteAddress } from '../../../common/git/remoteAddress.ts';
import { readQuestion } from './readQuestion.ts';

/** The ways to log in for one operation on a remote. */
export interface Login {
  /** Asks the person. When left out, nobody is asked. */
  readonly ask?: ((question: CredentialQuestion) => Promise<CredentialAnswer | undefined>) | undefined;
  /** When silent, the credential manager that many have beside git opens no window of its own either. */
  readonly silent?: boolean | undefined;
  /** Credentials that are tried first, only for this host, since the operation may also use other remotes. */
  readonly sent?: (Credentials & { readonly host: string }) | undefined;
  readonly passphrases?: PassphraseStore | undefined;
  /** Finds the key with which commits are signed. */
  readonly findSigningKey?: (() => Promise<string>) | undefined;
}

/** Stores the passphrases of keys that the person wants to type only once. */
export interface PassphraseStore {
  readonly get: (keyPath: string) => string | undefined;
  readonly set: (keyPath: string, passphrase: string) => Promise<void>;
}

/** A single run of a command, with its answers. */
interface Attempt {
  readonly login: Login;
  /** The error of the previous attempt. */
  readonly errorMessage: string | undefined;
  /**
   * The answers by address or key. Git asks for user and password separately, while the person answers both together.
   */
  readonly given: Map<string, Credentials & { isUsed: boolean }>;
  readonly passphrasesToSave: Map<string, string>;
  openQuestions: number;
  wasAnswered: boolean;
  isCancelled: boolean;
}

export const createAttempt = (login: Login, errorMessage: string | undefined): Attempt => ({
  login,
  errorMessage,
  given: new Map(),
  passphrasesToSave: new Map(),
  openQuestions: 0,
  wasAnswered: false,
  isCancelled: false,
});

/**
 * Answers a question of git or ssh. After a refusal, all further ones get an empty answer, so that git reports a failed
 * login.
 */
export const answerQuestion = async (attempt: Attempt, text: string): Promise<string> => {
  const asked = readQuestion(text.trim() === 'Enter passphrase:' ? await nameSigningKey(attempt) : text);
  if (!asked || attempt.isCancelled) return '';
  const { wants, question } = asked;
  if (question.kind === 'sshHost') return (await askPerson(attempt, question)) ? 'yes' : 'no';

  const found = await findSecret(attempt, question);
  if (wants === 'username' || !found) return found?.username ?? '';
  found.isUsed = true;
  return found.password;
};

/**
 * Git doesn't say which key a commit is signed with when it asks for the passphrase, so this adds it to the question.
 */
const nameSigningKey = async ({ login }: Attempt): Promise<string> =>
  `Enter passphrase for ${(await login.findSigningKey?.()) ?? ''}:`;

const askPerson = async (attempt: Attempt, question: CredentialQuestion): Promise<CredentialAnswer | undefined> => {
  attempt.openQuestions++;
  // A closed window counts as a refusal.
  const answer = await attempt.login.ask?.(question).catch(() => undefined);
  attempt.openQuestions--;
  if (answer) attempt.wasAnswered = true;
  else attempt.isCancelled = true;
  return answer;
};

type SecretQuestion = Exclude<CredentialQuestion, { readonly kind: 'sshHost' }>;

const keyOf = (question: SecretQuestion): string => (question.kind === 'login' ? question.url : question.keyPath);

const findSecret = async (attempt: Attempt, question: SecretQuestion) => {
  const key = keyOf(question);
  const before = attempt.given.get(key);
  if (before && !before.isUsed && isOfUser(before, question)) return before;

  const known = before ? undefined : findKnown(attempt.login, question);
  const errorMessage = before ? refusals[question.kind] : attempt.errorMessage;
  const found = isOfUser(known, question)
    ? known
    : await askForSecret(attempt, { ...question, ...(errorMessage && { errorMessage }) });
  if (!found) return undefined;
  const next = { ...found, isUsed: false };
  attempt.given.set(key, next);
  return next;
};

/** The messages for a repeated question. Ssh asks up to three times. */
const refusals = {
  login: 'Permission denied, please try again.',
  sshPassphrase: 'The passphrase is wrong, please try again.',
} as const satisfies Readonly<Record<SecretQuestion['kind'], string>>;

const isOfUser = (found: Credentials | undefined, question: SecretQuestion): found is Credentials =>
  found !== undefined &&
  (question.kind !== 'login' || question.username === undefined || found.username === question.username);

const askForSecret = async (attempt: Attempt, question: SecretQuestion): Promise<Credentials | undefined> => {
  const answer = await askPerson(attempt, question);
  if (!answer || 'isHostTrusted' in answer) return undefined;
  if ('password' in answer) return answer;
  // A wrong passphrase that was given before isn't saved either.
  attempt.passphrasesToSave.delete(keyOf(question));
  if (answer.saveSSHPassphrase) attempt.passphrasesToSave.set(keyOf(question), answer.passphrase);
  return { username: '', password: answer.passphrase };
};

/**
 * The logins that have worked since the application was started. A single pull needs the login twice, and not every git
 * stores it.
 */
const remembered = new Map<string, Credentials>();

const findKnown = ({ sent, passphrases }: Login, question: SecretQuestion): Credentials | undefined => {
  if (question.kind === 'login' && sent && parseRemoteAddress(`${question.url}/`)?.host === sent.host) return sent;
  const saved = question.kind === 'sshPassphrase' ? passphrases?.get(question.keyPath) : undefined;
  return saved === undefined ? remembered.get(keyOf(question)) : { username: '', password: saved };
};

export const rememberLogins = async ({ login, given, passphrasesToSave }: Attempt): Promise<void> => {
  for (const [key, { username, password }] of given) remembered.set(key, { username, password });
  for (const [keyPath, passphrase] of passphrasesToSave) await login.passphrases?.set(keyPath, passphrase);
};

export const forgetLogins = ({ given }: Attempt): void => given.forEach((_, key) => remembered.delete(key));
