import { createGitError } from '../../../common/git/errorCodes.ts';
import { withAskpass } from './askpassServer.ts';
import { answerQuestion, createAttempt, forgetLogins, rememberLogins, type Login } from './attempt.ts';

/** What a command runs with while it may ask. */
export interface Asking {
  readonly environment: NodeJS.ProcessEnv;
  readonly isWaitingForPerson: () => boolean;
}

/**
 * Runs a command that may need a login. After a wrong password it runs again, as often as the person answers; and once
 * more after an attempt in which nobody was asked, since git has then dropped the stale password that it had stored.
 */
export const withLogin = async <Result>(
  login: Login,
  command: (asking: Asking) => Promise<Result>,
): Promise<Result> => {
  let sent = login.sent;
  let wasRepeatedUnasked = false;
  for (let errorMessage: string | undefined; ;) {
    const attempt = createAttempt({ ...login, sent }, errorMessage);
    // What was stored is outdated by the second attempt, and only the person can renew that.
    const manager = login.silent && errorMessage === undefined ? { GCM_INTERACTIVE: '0' } : {};
    try {
      const result = await withAskpass(
        (question) => answerQuestion(attempt, question),
        (environment) =>
          command({ environment: { ...environment, ...manager }, isWaitingForPerson: () => attempt.openQuestions > 0 }),
      );
      await rememberLogins(attempt);
      return result;
    } catch (error) {
      if (attempt.isCancelled) {
        throw createGitError('authCanceledByUser', 'Auth credentials prompt is silent or canceled by user');
      }
      const { message } = error as Error;
      if (!message.includes('Authentication failed')) throw error;
      if (!attempt.wasAnswered && wasRepeatedUnasked) throw error;
      forgetLogins(attempt);
      wasRepeatedUnasked ||= !attempt.wasAnswered;
      [sent, errorMessage] = [undefined, message];
    }
  }
};
