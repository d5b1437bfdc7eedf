import { getConfigByKeyword, listOptionValues } from '../../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Thunk } from '../../store/store.ts';
import { listEntries } from '../../frame/hook.ts';
import { targetSupply } from '../hooks.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';

export interface NewModelChoice {
  /** The target's key: "MONGODB". */
  readonly target: string;
  readonly targetVersion?: string | undefined;
}

export interface NewModelRequest {
  /** What the person has begun, where the new model is only a step of it: the dialog is called so, and goes on with it. */
  readonly task?: string;
  /** Whether a target can do what the model is made for. All can when it is left out. */
  readonly isOffered?: (target: TargetConfigs) => boolean;
  /** The dialog starts with the first of these. */
  readonly isLikely?: (target: TargetConfigs) => boolean;
  /** Targets that are installed when they are chosen. */
  readonly missing?: readonly TargetConfigs[];
}

export const newModelDialog = defineDialog<NewModelRequest, NewModelChoice>('newModel');

/** Asks what the new model is for. */
export const showNewModelDialog = (request: NewModelRequest = {}): Thunk<Promise<NewModelChoice | undefined>> =>
  async function showNewModelDialogAction(dispatch, getState) {
    const [supply] = listEntries(targetSupply);
    const missing = supply && (await dispatch(supply.findMissing));
    const choice = await dispatch(openDialog(newModelDialog, { ...request, ...(missing && { missing }) }));
    if (!choice || !supply || getState().targets.has(choice.target)) return choice;
    return (await dispatch(supply.install(choice.target))) ? choice : undefined;
  };

/** The versions that models of the target can be for, and the one that a new model begins with. */
export const getTargetVersions = ({ dbLevelConfigJSON, modelConfigJSON }: TargetConfigs) => {
  const versions = listOptionValues(getConfigByKeyword(dbLevelConfigJSON, 'dbVersion'));
  const { dbVersion } = modelConfigJSON.model ?? {};
  return { versions, usual: typeof dbVersion === 'string' ? dbVersion : versions.at(-1) };
};
