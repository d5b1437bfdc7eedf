/*
 * Shows the failure stored under a topic, with a button to try again and, for connection failures,
 * one to manage the connection. The caller supplies the thunk that reads the data anew, so lists
 * and single reviews can share it.
 */
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { isConnectionFailure } from '../../providers/providerFailures.ts';
import type { Thunk } from '../../store/store.ts';
import { connectRepository } from '../connectRepository.ts';

interface ReadFailureProps {
  readonly topic: string;
  readonly retry: Thunk<unknown>;
}

/** Why a screen has nothing to show, with the ways on. */
export const ReadFailure = ({ topic, retry }: ReadFailureProps) => {
  const dispatch = useWindowDispatch();
  // Undefined when the topic has no failure, and then nothing is rendered.
  const failure = useWindowState(({ pullRequests }) => pullRequests.failures[topic]);
  // The order matters: the retry waits until connecting has finished, so that it can run with the
  // new connection. If connecting throws, there is no retry.
  const manage = async () => {
    await dispatch(connectRepository);
    await dispatch(retry);
  };
  return (
    failure && (
      <div className="placeholder git-failure" role="alert">
        <Icon name="circleX" className="icon error" />
        <p>{failure.message}</p>
        <span className="git-panel-buttons">
          {isConnectionFailure(failure) && (
            <button type="button" className="button" onClick={() => void manage()}>
              {getText('GIT_PROVIDER_ERROR_MODAL_OPEN_CONNECTION_MANAGER')}
            </button>
          )}
          <button type="button" className="button" onClick={() => void dispatch(retry)}>
            {getText('MODAL_WINDOW___TRY_AGAIN')}
          </button>
        </span>
      </div>
    )
  );
};
