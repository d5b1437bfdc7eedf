import type { TargetConfigs } from '../../config/target.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { defineHook } from '../frame/hook.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import type { Thunk } from '../store/store.ts';

export interface ImportStep {
  /** The name by which an import asks for the entry. */
  readonly name: string;
  /** Beside its checkbox in the dialog. */
  readonly text: TextKey;
  readonly isOffered: (target: TargetConfigs) => boolean;
  /** Dispatches no edit: the model that it returns is arranged, and is part of the import's one step. */
  readonly run: (imported: {
    readonly target: TargetConfigs;
    readonly model: Model;
    /** The entities that came, or were merged into. */
    readonly entityIds: readonly Id[];
    readonly run: LongRun;
  }) => Thunk<Promise<Model>>;
}

/** What a person may have done with imported entities before they are shown, such as finding their relationships. */
export const importSteps = defineHook<ImportStep>();
