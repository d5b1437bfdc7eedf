import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { ErdLayout } from './record.ts';

interface BoxOptions {
  readonly autoWidth: boolean;
  readonly autoHeight: boolean;
  readonly [option: string]: unknown;
}

/** The options of a box. Until a person sizes it, it is as wide and as high as its content. */
export const getBoxOptions = ({ options }: ErdLayout, id: Id): BoxOptions => {
  const { id: _id, autoWidth = true, autoHeight = true, ...others } = indexById(options).get(id) ?? { id };
  return { autoWidth, autoHeight, ...others };
};

export const setBoxOptions = (layout: ErdLayout, ids: readonly Id[], change: Partial<BoxOptions>): ErdLayout => {
  if (ids.length === 0) return layout;
  const { options = [] } = layout;
  const known = indexById(options);
  const changed = new Set(ids);
  const others = options.filter(({ id }) => !changed.has(id));

  return { ...layout, options: [...others, ...[...changed].map((id) => ({ ...known.get(id), id, ...change }))] };
};
