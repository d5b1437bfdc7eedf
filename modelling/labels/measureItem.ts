import { memoize } from '../../common/memoize.ts';
import type { TreeItem } from '../../model/field.ts';

/** What the rows of an item show: only what is in it, definitions of the model too, or even other entities. */
export type ShownParts = 'itself' | 'definitions' | 'entities';

export interface ItemSize {
  readonly shows: ShownParts;
  /** Its rows, as long as each stands for something in the item itself. */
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
