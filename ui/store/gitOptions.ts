import type { ModelDetectionType } from '../../common/git/records.ts';
import { defineOptions } from './options.ts';
import type { WindowState } from './state.ts';

export interface GitOptions {
  /** The git that the system names. Otherwise the one at `gitBinaryPath`. */
  readonly useSystemGitClient: boolean;
  readonly gitBinaryPath: string;
  /** The repository that was open last is open again at the next start. */
  readonly keepLastRepositoryOpened: boolean;
  /** Remotes are asked for new commits from time to time. */
  readonly autoDetectRemote: boolean;
  /** In seconds. */
  readonly autoDetectRemoteTimeout: number;
  /** Empty until the person has chosen. Until then, the names that new files get decide. */
  readonly modelDetectionType: ModelDetectionType | '';
}

export const gitOptions = defineOptions<GitOptions>('git', {
  useSystemGitClient: true,
  gitBinaryPath: '',
  keepLastRepositoryOpened: true,
  autoDetectRemote: true,
  autoDetectRemoteTimeout: 180,
  modelDetectionType: '',
});

/** How models are told from the other files of a repository. */
export const getModelDetectionType = (state: Pick<WindowState, 'options'>): ModelDetectionType =>
  gitOptions.get(state).modelDetectionType ||
  (state.options.general.enableQuorvelanExtensionSuffix ? 'qzvSuffix' : 'jsonSuffix');
