import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';

/** The first argument of most edits. */
export interface ModelOfTarget {
  readonly target: TargetConfigs;
  readonly model: Model;
}
