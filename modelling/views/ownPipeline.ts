import type { TreeItem } from '../../model/field.ts';
import { textOf } from '../../model/objects.ts';

/**
 * Whether the pipeline of a view says more than its fields do. One that only projects is what the application writes by
 * itself for each view that is saved.
 */
export const hasOwnPipeline = ({ pipeline }: TreeItem): boolean =>
  /\$(?!project\b)\w+["']?\s*:/.test(textOf(pipeline) ?? '');
