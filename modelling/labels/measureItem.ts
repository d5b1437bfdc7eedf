import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';

/** Whether the rows of an item only show its own content, or also definitions of the model or other entities. */
export type ShownParts = 'itself' | 'definitions' | 'entities';

export interface ItemSize {
  readonly shows: ShownParts;
  /** The number of rows. Undefined when some show other content than the item's own. */
  readonly length: number | undefined;
}

export const measureItem = memoize((item: TreeItem): ItemSize => {
  let shows: ShownParts = 'itself';
  let length = 0;
  const visit = ({ type, refIdPath, refType, properties, definitions }: TreeItem): void => {
    length += 1;
    if (refIdPath && !definitionKinds.has(refType ?? '')) shows = 'entities';
    else if (type === 'reference' && shows === 'itself') shows = 'definitions';
    properties?.forEach(visit);
    if (definitions?.properties?.length) visit(definitions);
  };
  visit(item);

  return { shows, length: shows === 'itself' ? length : undefined };
});

const definitionKinds: ReadonlySet<string> = new Set(['internal', 'model', 'external', 'vodaravo']);
