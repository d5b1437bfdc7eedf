import type { IdPath } from './ids.ts';
import type { ItemCategory } from './itemKinds.ts';

/** Any item of a model, as a selection or an edit names it. */
export interface SelectedItem {
  readonly category: ItemCategory;
  /** Empty for the model. */
  readonly path: IdPath;
}
