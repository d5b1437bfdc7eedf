import { createGitError } from '../../../common/git/errorCodes.ts';
import { withAskpass } from './askpassServer.ts';
import { answerQuestion, createAttempt, forgetLogins, rememberLogins, type Login } from './attempt.ts';

/** The options of a command that may need a login. */
export interface Asking {
  readonly environment: NodeJS.ProcessEnv;
  readonly isWaitingForPerson: () => boolean;
}

/**
 * Runs a command that may need a login. It is repeated after a wrong password, as long as the person answers, and once
 * after an attempt without a question, since git then has removed an outdated password from its store.
 */
export const withLogin = async <Result>(
  login: Login,
  command: (asking: Asking) => Promise<Result>,
): Promise<Result> => {
  let sent = login.sent;
  let wasRepeatedUnasked = false;
  let errorMessage: string | undefined;
  for (let isFirst = true; ; isFirst = false) {
    const attempt = createAttempt({ ...login, sent }, errorMessage);
    // In the second attempt, stored logins are known to be outdated, and only the person can renew them.
    const manager = login.silent && isFirst ? { GCM_INTERACTIVE: '0' } : {};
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
      sent = undefined;
      // What was stored may be for another organization of the server, and the window knows the right one.
      if (attempt.wasAnswered) errorMessage = message;
    }
  }
};
