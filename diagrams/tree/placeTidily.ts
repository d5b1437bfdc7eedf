interface Node {
  y: number;
  readonly height: number;
  readonly children: readonly Node[];
}

const siblingGap = 8;
const cousinGap = 18;
/**
 * The largest distance between a parent and its first child. In the middle of thousands of fields, a parent would be
 * far away from all of its children.
 */
const farthestBelowFirst = 200;

/**
 * Sets the `y` of each node. Parents are centred on their children, or near the first one if there are many, and
 * families are as close as their columns allow. The root's centre is at 0.
 */
export const placeTidily = (root: Node): void => {
  measureFamily(root);
  setPlaces(root, 0);
};

/**
 * The extent of a family from the centre of its root: for each column from the root's own on, the highest and the
 * lowest coordinate.
 */
interface Outline {
  readonly tops: number[];
  readonly bottoms: number[];
}

/** Sets the `y` of each child to the distance between its centre and that of its parent. */
const measureFamily = ({ height, children }: Node): Outline => {
  const tops: number[] = [];
  const bottoms: number[] = [];
  /** For each column, the index of the child whose family reaches the lowest place. */
  const lowest: number[] = [];
  children.forEach((child, place) => {
    const own = measureFamily(child);
    child.y = place === 0 ? 0 : (bottoms[0] ?? 0) + siblingGap + child.height / 2;
    for (let column = 1; column < Math.min(own.tops.length, bottoms.length); column += 1) {
      const lack = (bottoms[column] ?? 0) + cousinGap - child.y - (own.tops[column] ?? 0);
      // The smaller families between two others are distributed over the additional room.
      const pushed = lack > 0 ? children.slice((lowest[column] ?? 0) + 1, place + 1) : [];
      pushed.forEach((each, index) => (each.y += (lack * (index + 1)) / pushed.length));
    }
    own.tops.forEach((top, column) => {
      tops[column] ??= child.y + top;
      bottoms[column] = child.y + (own.bottoms[column] ?? 0);
      lowest[column] = place;
    });
  });

  const middle = Math.min(farthestBelowFirst, ((tops[0] ?? 0) + (bottoms[0] ?? 0)) / 2);
  for (const child of children) child.y -= middle;
  return {
    tops: [-height / 2, ...tops.map((top) => top - middle)],
    bottoms: [height / 2, ...bottoms.map((bottom) => bottom - middle)],
  };
};

const setPlaces = (node: Node, middle: number): void => {
  for (const child of node.children) setPlaces(child, middle + child.y);
  node.y = Math.round(middle - node.height / 2);
};
