import type { ProviderOperations } from '../../../common/git/providerOperations.ts';
import { isCancellation } from '../../../common/cancellation.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { askProvider, type ProviderSubject } from '../../providers/accounts.ts';
import { showProviderError } from '../../providers/providerFailures.ts';
import type { PlainAction } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';
import { findRepositoryAccount, findRepositorySubject } from '../repositoryAccount.ts';
import { isPending, questionAnswered, questionAsked } from './pullRequests.ts';

/** Asks the provider of the open repository. */
export const askRepositoryProvider = <Name extends keyof ProviderOperations>(
  operation: Name,
  request: Parameters<ProviderOperations[Name]>[0],
  more: Partial<Pick<ProviderSubject, 'currentRepo' | 'targetRepoData'>> = {},
): Thunk<Promise<ReturnType<ProviderOperations[Name]>>> =>
  async function askRepositoryProviderAction(dispatch, getState) {
    const subject = findRepositorySubject(getState());
    if (!subject) throw new Error('The repository has no connection to its provider');
    // What began in one repository must not go on in another, where its number is that of another pull request.
    const isChange = !/^(get|check)/.test(operation);
    if (isChange && !isPending(getState(), changeTopic)) {
      throw new Error('You went to another repository before this was done. Look there what is still missing.');
    }
    return dispatch(askProvider(operation, { ...subject, ...more }, request));
  };

interface Question<Answer> {
  /** What the question is about. Of several questions about the same, only the last answer counts. */
  readonly topic: string;
  readonly ask: Thunk<Promise<Answer>>;
  readonly use: (answer: Answer) => PlainAction;
}

/** Reads what a screen shows. A failure is stored for the screen to show; an answer that comes too late is dropped. */
export const readForScreen = <Answer>({ topic, ask, use }: Question<Answer>): Thunk<Promise<boolean>> =>
  async function readForScreenAction(dispatch, getState) {
    const question = getNewGuid();
    dispatch(questionAsked({ topic, question }));
    const isWanted = () => getState().pullRequests.pending[topic] === question;
    try {
      const answer = await dispatch(ask);
      if (!isWanted()) return false;
      dispatch(function useAnswerAction() {
        dispatch(use(answer));
        dispatch(questionAnswered({ topic }));
      });
      return true;
    } catch (error) {
      const { message, code } = error as Error & { readonly code?: unknown };
      if (isWanted()) dispatch(questionAnswered({ topic, failure: { message, code } }));
      return false;
    }
  };

interface ProviderQuestion<Name extends keyof ProviderOperations> {
  readonly topic: string;
  readonly operation: Name;
  readonly request: Parameters<ProviderOperations[Name]>[0];
  readonly use: (answer: ReturnType<ProviderOperations[Name]>) => PlainAction;
}

export const readFromProvider = <Name extends keyof ProviderOperations>({
  topic,
  operation,
  request,
  use,
}: ProviderQuestion<Name>): Thunk<Promise<boolean>> =>
  readForScreen<ReturnType<ProviderOperations[Name]>>({ topic, ask: askRepositoryProvider(operation, request), use });

export const changeTopic = 'change';

/**
 * Changes something at the provider, with the screen disabled meanwhile. A failure is shown, and nothing that was typed
 * is lost.
 */
export const changeAtProvider = (work: Thunk<Promise<void>>): Thunk<Promise<boolean>> =>
  async function changeAtProviderAction(dispatch, getState) {
    const question = getNewGuid();
    dispatch(questionAsked({ topic: changeTopic, question }));
    const end = () => {
      if (getState().pullRequests.pending[changeTopic] === question) dispatch(questionAnswered({ topic: changeTopic }));
    };
    try {
      await dispatch(work);
      end();
      return true;
    } catch (error) {
      end();
      if (!isCancellation(error)) await dispatch(showRepositoryError(error));
      return false;
    }
  };

export const showRepositoryError = (error: unknown): Thunk<Promise<void>> =>
  function showRepositoryErrorAction(dispatch, getState) {
    return dispatch(showProviderError(error, { selectedConnectionId: findRepositoryAccount(getState())?.id }));
  };
