import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';

/** What most edits begin with. */
export interface ModelOfTarget {
  readonly target: TargetConfigs;
  readonly model: Model;
}
