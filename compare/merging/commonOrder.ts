import type { Id } from '../../model/ids.ts';

/** What each side has of an item. */
interface Sides {
  readonly left?: { readonly id: Id } | undefined;
  readonly right?: { readonly id: Id } | undefined;
}

/**
 * Siblings in an order that doesn't depend on who merges: of what each side alone has in one place, the part that begins
 * with the smaller id comes first.
 */
export const inCommonOrder = <Item>(items: readonly Item[], sidesOf: (item: Item) => Sides): readonly Item[] => {
  const ordered: Item[] = [];
  let ofLeft: Item[] = [];
  let ofRight: Item[] = [];
  const takeBoth = (): void => {
    const [own, other] = [ofLeft[0], ofRight[0]].map((item) => item && sidesOf(item));
    const isLeftFirst = (own?.left?.id ?? '') < (other?.right?.id ?? '');
    ordered.push(...(isLeftFirst ? [...ofLeft, ...ofRight] : [...ofRight, ...ofLeft]));
    [ofLeft, ofRight] = [[], []];
  };
  for (const item of items) {
    const { left, right } = sidesOf(item);
    if (left && right) {
      takeBoth();
      ordered.push(item);
    } else (left ? ofLeft : ofRight).push(item);
  }
  takeBoth();
  return ordered;
};
