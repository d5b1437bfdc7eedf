import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdLayout, Size } from '../../model/layout.ts';

interface BoxOptions {
  readonly autoWidth: boolean;
  readonly autoHeight: boolean;
  readonly [option: string]: unknown;
}

/** The defaults for boxes without their own options. */
export type UsualBoxOptions = Pick<BoxOptions, 'autoWidth' | 'autoHeight'>;

/**
 * Returns the options of a box. Until a person resizes it, its size depends on its content according to the defaults.
 */
export const getBoxOptions = ({ options }: Pick<ErdLayout, 'options'>, id: Id, usual: UsualBoxOptions): BoxOptions => {
  const known = indexById(options).get(id) ?? { id };
  const { id: _id, autoWidth = usual.autoWidth, autoHeight = usual.autoHeight, ...others } = known;
  return { autoWidth, autoHeight, ...others };
};

export const setBoxOptions = (layout: ErdLayout, ids: readonly Id[], change: Partial<BoxOptions>): ErdLayout => {
  if (ids.length === 0 || Object.keys(change).length === 0) return layout;
  const { options = [] } = layout;
  const known = indexById(options);
  const changed = new Set(ids);
  const others = options.filter(({ id }) => !changed.has(id));

  return { ...layout, options: [...others, ...[...changed].map((id) => ({ ...known.get(id), id, ...change }))] };
};

/**
 * Fixes only the dimensions that a person has changed: after changing the width, the height still depends on the
 * content, and vice versa.
 */
export const fixChangedSides = (layout: ErdLayout, id: Id, before: Size | undefined, now: Size): ErdLayout =>
  setBoxOptions(layout, [id], {
    ...(before?.width !== now.width && { autoWidth: false }),
    ...(before?.height !== now.height && { autoHeight: false }),
  });

/** Returns the dimensions that a box takes from the size of its content. */
export const getFreeSides = ({ width, height }: Size, { autoWidth, autoHeight }: UsualBoxOptions): Partial<Size> => ({
  ...(autoWidth && { width }),
  ...(autoHeight && { height }),
});
