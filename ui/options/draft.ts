import type { ProxyForm } from '../../common/channels/proxy.ts';
import { getText } from '../../config/texts/getText.ts';
import type { NamingScope } from '../../modelling/names/conventions/applyToModel.ts';
import type { Appearance } from '../frame/appearance.ts';
import type { OptionsPage } from '../frame/optionsDialog.ts';
import { pick } from '../../model/objects.ts';
import { findGitClient } from '../git/gitClient.ts';
import type { GitClientState } from '../git/gitContext.ts';
import { documentationOptions, type DocumentationOptions } from '../store/documentationOptions.ts';
import { forwardEngineeringOptions, type ForwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import { gitOptions, type GitOptions } from '../store/gitOptions.ts';
import type { Thunk } from '../store/store.ts';
import type { OptionsState } from '../store/options.ts';
import { reverseEngineeringOptions, type ReverseEngineeringOptions } from '../store/reverseEngineeringOptions.ts';
import type { WindowState } from '../store/state.ts';
import type { OptionsByTarget } from '../store/targetOptions.ts';

/** The dialog's own copy of all options. Nothing of it holds before it is applied. */
export interface OptionsDraft extends OptionGroups {
  readonly appearance: Appearance | 'system';
  /** Only what the person changed: the files may be read again, or written by others, while the dialog is open. */
  readonly targetOptions: OptionsByTarget;
  /** The main process keeps it: absent until the person has changed it. */
  readonly proxy?: ProxyForm;
  /** What is to be done to the open model once the options hold. */
  readonly namingScope?: NamingScope | undefined;
  readonly graphDefaultsForAll: { readonly size: boolean; readonly color: boolean; readonly thickness: boolean };
}

export interface OptionGroups extends Pick<OptionsState, 'general' | 'paths'> {
  readonly reverseEngineering: ReverseEngineeringOptions;
  readonly forwardEngineering: ForwardEngineeringOptions;
  readonly documentation: DocumentationOptions;
  readonly git: GitOptions;
}

export const createDraft = (state: WindowState): OptionsDraft => ({
  general: state.options.general,
  paths: state.options.paths,
  reverseEngineering: reverseEngineeringOptions.get(state),
  forwardEngineering: forwardEngineeringOptions.get(state),
  documentation: documentationOptions.get(state),
  git: gitOptions.get(state),
  appearance: state.appearance.chosen ?? 'system',
  targetOptions: {},
  graphDefaultsForAll: { size: false, color: false, thickness: false },
});

export const getOptionGroups = (draft: OptionsDraft): OptionGroups => {
  const { general, paths, reverseEngineering, forwardEngineering, documentation, git } = draft;
  return { general, paths, reverseEngineering, forwardEngineering, documentation, git };
};

export interface OptionsProblem {
  readonly page: OptionsPage;
  readonly option: 'absoluteSampling' | 'pagination' | 'proxyAddress' | 'gitClient';
  readonly message: string;
  /** What was found where git should be. */
  readonly gitClient?: GitClientState;
}

/** Without git there, no repository would open any more. Asked before the draft is applied, since that takes a while. */
export const findGitProblem = ({ git }: OptionsDraft): Thunk<Promise<OptionsProblem | undefined>> =>
  async function findGitProblemAction(dispatch, getState) {
    const { useSystemGitClient, gitBinaryPath } = gitOptions.get(getState());
    const isSame = git.useSystemGitClient === useSystemGitClient && git.gitBinaryPath === gitBinaryPath;
    const gitClient = isSame ? {} : await dispatch(findGitClient(pick(git, ['useSystemGitClient', 'gitBinaryPath'])));
    const message = getText('MODAL_WINDOW___OPTIONS_GIT_CHECK_IF_GIT_CLIENT_IS_AVAILABLE');
    return gitClient.problem && { page: 'git', option: 'gitClient', message, gitClient };
  };

/** The first thing that keeps the draft from being applied. */
export const validateOptions = (draft: OptionsDraft, appTarget: string): OptionsProblem | undefined => {
  const { recordSampling, pagination } = draft.reverseEngineering;
  const { active, absolute, maxValue } = recordSampling;
  if (active === 'absolute' && absolute.value > maxValue) {
    const message = getText('OPTIONS___TOO_MANY_RECORDS', { maxValue });
    return { page: 'reverseEngineering', option: 'absoluteSampling', message };
  }
  if (appTarget === 'COUCHBASE' && pagination.enabled && active === 'absolute' && absolute.value < pagination.value) {
    const message = getText('MODAL_WINDOW___PAGINATION_MAX_WARNING_MESSAGE');
    return { page: 'reverseEngineering', option: 'pagination', message };
  }
  return draft.proxy && !isReachable(draft.proxy)
    ? { page: 'proxy', option: 'proxyAddress', message: getText('OPTIONS___WRONG_PROXY') }
    : undefined;
};

const isReachable = ({ type, address, port, pacFileUrl }: ProxyForm): boolean => {
  if (type === 'file') return /^(https?|file):\/\/\S+$/i.test(pacFileUrl.trim());
  const isPort = /^\d*$/.test(port.trim()) && Number(port) < 65_536;
  return type !== 'manual' || (/^(\w+:\/\/)?([\w.-]+|\[[\da-f:]+\])(:\d+)?\/?$/i.test(address.trim()) && isPort);
};

/** Reads a share of records. Undefined for an empty text, which leaves the share as it is. */
export const readPercent = (text: string): number | undefined => {
  if (text.trim() === '') return undefined;
  return Number.isInteger(Number(text)) ? Math.min(100, Math.max(0, Number(text))) : 0;
};
