/*
 * Shows a dialog that answers with the name and address of a new remote. The typed values are the
 * one source of truth: the text fields edit them, and choosing a related repository in the table
 * replaces both at once. Faults, readiness and the selected row are derived from them on each
 * render. The table appears only where an account for the repository is found; without one, the
 * fields alone remain, with a hint if there are remotes already.
 */
import { useEffect, useId, useState } from 'react';
import type { RepoFork } from '../../../common/git/providers.ts';
import type { RemoteRecord } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { DialogProps } from '../../frame/dialogs/dialogViews.tsx';
import { Modal } from '../../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { forksTopic, getRepoForksFromProvider, getRepoMetadataFromProvider } from '../pullRequests/newPullRequest.ts';
import { ErrorLine } from '../../look/ErrorLine.tsx';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { GitTable, type Column } from '../table/GitTable.tsx';
import { PageBar } from '../table/PageBar.tsx';
import { findRemoteFaults, findRemoteOf, listRelatedRepositories, toNewRemote, turnForksPage } from './addRemote.ts';
import type { NewRemote } from './setRemote.ts';
import './newRemote.css';

/** Asks for a new remote: a related repository that the provider knows, or any address. */
export const NewRemoteModal = ({ request, onAnswer }: DialogProps<NewRemote, NewRemote>) => {
  const remotes = useWindowState(({ gitContext }) => gitContext.remotes);
  // Reduced to a boolean, so the dialog renders again only when an account appears or goes, not
  // when its details change.
  const hasAccount = useWindowState((state) => findRepositoryAccount(state) !== undefined);
  // `request` only provides the initial values; later changes to it don't overwrite what was
  // typed.
  const [typed, setTyped] = useState(request);
  // The trimmed copy is what gets checked, matched and answered, while the fields keep the raw
  // text, so typing a space isn't undone at once. A typed ` fork ` is answered as `fork`.
  const remote = { remoteName: typed.remoteName.trim(), remoteUrl: typed.remoteUrl.trim() };
  const faults = findRemoteFaults(remote, remotes);
  // Both values must be filled in and without fault. Submitting tests this as well as the button,
  // so an incomplete remote is never answered.
  const isReady = remote.remoteName !== '' && remote.remoteUrl !== '' && !faults.name && !faults.url;
  return (
    <Modal
      title={getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_HEADER_TITLE')}
      width={hasAccount ? 640 : 480}
      onCancel={onAnswer}
      onSubmit={() => isReady && onAnswer(remote)}
      footer={
        <ModalButtons
          action={getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_FOOTER_ADD_BUTTON_TITLE')}
          isReady={isReady}
          onCancel={onAnswer}
        />
      }
    >
      <div className="modal-body git-new-remote">
        {hasAccount && <RelatedRepositories remotes={remotes} chosen={remote} onChoose={setTyped} />}
        {!hasAccount && remotes.length > 0 && <p className="secondary">{getText('GIT_FORKS_NEED_ACCOUNT')}</p>}
        <TypedValue
          label={getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_ADD_BY_URL_FORM_NAME_FIELD_TITLE')}
          value={typed.remoteName}
          fault={faults.name}
          onChange={(remoteName) => setTyped({ ...typed, remoteName })}
        />
        <TypedValue
          isFirst
          label={getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_ADD_BY_URL_FORM_URL_FIELD_TITLE')}
          value={typed.remoteUrl}
          fault={faults.url}
          onChange={(remoteUrl) => setTyped({ ...typed, remoteUrl })}
        />
      </div>
    </Modal>
  );
};

interface TypedValueProps {
  readonly label: string;
  readonly value: string;
  /**
   * Undefined when the value is acceptable; otherwise the text shown below the field, which is
   * then also marked invalid.
   */
  readonly fault: string | undefined;
  /**
   * Sets `data-autofocus` on the input. The dialog gives it to the address, although the name
   * stands above it.
   */
  readonly isFirst?: boolean;
  readonly onChange: (value: string) => void;
}

const TypedValue = ({ label, value, fault, isFirst, onChange }: TypedValueProps) => {
  // Ties the label to its input; an id from React stays distinct when the component is rendered
  // twice, as it is here.
  const id = useId();
  return (
    <div className="git-field">
      <label htmlFor={id}>{label}</label>
      <div>
        <input
          id={id}
          className="input"
          spellCheck={false}
          data-autofocus={isFirst}
          aria-invalid={fault !== undefined}
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
        {fault && <ErrorLine>{fault}</ErrorLine>}
      </div>
    </div>
  );
};

interface RelatedRepositoriesProps {
  readonly remotes: readonly RemoteRecord[];
  /**
   * The trimmed values of the dialog, from which the selected row is found.
   */
  readonly chosen: NewRemote;
  readonly onChoose: (remote: NewRemote) => void;
}

/**
 * Keeps no selection of its own. Choosing a row hands a name and address to the dialog, and the
 * row becomes selected when that address comes back in `chosen`.
 */
const RelatedRepositories = ({ remotes, chosen, onChoose }: RelatedRepositoriesProps) => {
  const dispatch = useWindowDispatch();
  const repositories = useWindowState(({ pullRequests }) => listRelatedRepositories(pullRequests));
  const pageInfo = useWindowState(({ pullRequests }) => pullRequests.forks?.pageInfo);
  // Shown in place of the rows when there are none, but only once loading has ended.
  const failure = useWindowState(({ pullRequests }) => pullRequests.failures[forksTopic]);
  // The presence of the key counts, whatever value is stored under it.
  const isLoading = useWindowState(({ pullRequests }) => forksTopic in pullRequests.pending);
  // Loads when the table appears. As the dialog renders it only with an account, nothing is
  // requested from the provider without one.
  useEffect(() => {
    void dispatch(getRepoMetadataFromProvider);
    void dispatch(getRepoForksFromProvider());
  }, [dispatch]);
  // Either form of the address matches, so one typed by hand selects its row too. Editing it
  // afterwards takes the selection away.
  const selected = repositories.find(({ url, sshUrl }) => [url, sshUrl].includes(chosen.remoteUrl));
  const title = getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TITLE');
  return (
    <>
      <p>{title}</p>
      <div className="git-table-area" aria-busy={isLoading}>
        <GitTable
          id="relatedRepositories"
          label={title}
          columns={getColumns(remotes)}
          rows={repositories}
          getKey={({ nameWithOwner }) => nameWithOwner}
          selected={selected?.nameWithOwner}
          // A repository that has a remote already needs no second one.
          onSelect={(repository) => !findRemoteOf(repository, remotes) && onChoose(toNewRemote(repository, remotes))}
          placeholder={
            isLoading
              ? null
              : (failure?.message ?? getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_PLACEHOLDER_MESSAGE'))
          }
        />
        {pageInfo && (
          <PageBar
            isFirst={!pageInfo.hasPreviousPage}
            hasMore={pageInfo.hasNextPage}
            onGo={(where) => void dispatch(turnForksPage(where))}
          />
        )}
      </div>
      <p>{getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_ADD_BY_URL_FORM_HEADER')}</p>
    </>
  );
};

/**
 * Built anew on each render, because the first column looks up the current remotes.
 */
const getColumns = (remotes: readonly RemoteRecord[]): readonly Column<RepoFork>[] => [
  {
    id: 'remote',
    title: getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_HEADER_REMOTE'),
    width: '120px',
    // Stays empty for a repository without a remote; a name here marks a row that can't be chosen.
    Cell: (repository) => <span className="name secondary">{findRemoteOf(repository, remotes)?.name}</span>,
  },
  {
    id: 'repository',
    title: getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_MODAL_TABLE_HEADER_REPOSITORY'),
    width: '1fr',
    Cell: ({ nameWithOwner }) => <span className="name">{nameWithOwner}</span>,
  },
];
