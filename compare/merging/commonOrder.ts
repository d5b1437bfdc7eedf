import type { Id } from '../../model/ids.ts';

/** Which sides have an item among its siblings, and whether only one of them has it in this place. */
export interface Place {
  readonly left?: { readonly id: Id } | undefined;
  readonly right?: { readonly id: Id } | undefined;
  /** As `alignSiblings` tells it. */
  readonly isMoved?: true | 'left';
}

/**
 * Siblings in an order that doesn't depend on who merges: of what each side alone has put in one place, the part that
 * begins with the smaller id comes first.
 */
export const inCommonOrder = <Item>(items: readonly Item[], placeOf: (item: Item) => Place): readonly Item[] => {
  const ordered: Item[] = [];
  let ofLeft: Item[] = [];
  let ofRight: Item[] = [];
  const idOf = (item: Item | undefined): Id => {
    const { left, right = left } = item ? placeOf(item) : {};
    return right?.id ?? '';
  };
  const takeBoth = (): void => {
    ordered.push(...(idOf(ofLeft[0]) < idOf(ofRight[0]) ? [...ofLeft, ...ofRight] : [...ofRight, ...ofLeft]));
    [ofLeft, ofRight] = [[], []];
  };
  for (const item of items) {
    const { left, right, isMoved } = placeOf(item);
    if (left && right && !isMoved) {
      takeBoth();
      ordered.push(item);
    } else (right && isMoved !== 'left' ? ofRight : ofLeft).push(item);
  }
  takeBoth();
  return ordered;
};
