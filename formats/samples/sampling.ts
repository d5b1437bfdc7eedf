import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { PatternLibrary } from './strings.ts';

/** One document while it is made. */
export interface Sampling {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The entity that it is of. */
  readonly root: TreeItem;
  readonly PatternLibrary: PatternLibrary;
  /** The value of a fake-data function. Nothing when it has none, or none yet. */
  readonly getFake: (fakerFunction: string) => unknown;
}
