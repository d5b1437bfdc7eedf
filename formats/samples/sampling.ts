import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';

/** One document while it is made. */
export interface Sampling {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The entity that it is of. */
  readonly root: TreeItem;
  readonly spent: Spent;
  /** The value of a fake-data function. Nothing when it has none, or none yet. */
  readonly getFake: (fakerFunction: string) => unknown;
}

/** What a document has cost so far. A stranger's model may describe one without end, and the window waits for it. */
export interface Spent {
  /** Each as often as it was looked at. */
  fields: number;
  /** Of its texts. */
  letters: number;
  /** Through its patterns. */
  steps: number;
}
