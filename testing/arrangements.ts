import type { Link } from '../diagrams/arrange/grid.ts';
import { getBoundaries, getCentre } from '../diagrams/geometry/rectangles.ts';
import { countOverlaps } from './countOverlaps.ts';
import { indexById } from '../model/indexById.ts';
import type { ErdBox, Point } from '../model/layout.ts';
import type { Model } from '../model/model.ts';

interface Schema {
  readonly model: Model;
  readonly boxes: readonly ErdBox[];
  readonly links: readonly Link[];
}

const hubs = 8;
const tablesInSubject = 20;

/**
 * Creates tables with two keys each. Most keys refer to tables of the same subject, a fifth to a few central tables,
 * and a fifth to any others. Some tables have no keys.
 */
export const createSchemaLikeRealOnes = ({
  tables,
  containers = 0,
}: {
  tables: number;
  containers?: number;
}): Schema => {
  let seed = tables;
  const random = (): number => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
  const pickEarly = (count: number): number => Math.floor(random() ** 2 * count);
  const getSubject = (table: number): number => Math.floor(table / tablesInSubject) * tablesInSubject;
  const pickParent = (child: number): number => {
    const kind = random();
    if (kind < 0.2) return pickEarly(hubs);
    return kind < 0.8 ? getSubject(child) + pickEarly(tablesInSubject) : getSubject(random() * tables) + pickEarly(4);
  };

  const boxes = Array.from({ length: tables }, (_, table): ErdBox => {
    const rows = Math.min(53, Math.floor(2 - Math.log(random()) * (table < hubs ? 25 : 6)));
    return { id: `table ${table}`, x: 0, y: 0, width: 180 + pickEarly(220), height: 32 + 18 * rows };
  });
  const links = boxes.flatMap(({ id }, child) => {
    const parents = Array.from({ length: random() < 0.08 ? 0 : 1 + Math.floor(random() * 3.4) }, () =>
      pickParent(child),
    );
    return parents
      .filter((parent) => parent !== child && parent < tables)
      .map((parent): Link => [`table ${parent}`, id]);
  });
  const buckets = Array.from({ length: containers }, (_, container) => ({
    id: `schema ${container}`,
    name: `schema ${container}`,
    collectionIds: boxes
      .filter((_box, table) => Math.floor((table * containers) / tables) === container)
      .map(({ id }) => id),
  }));
  const relationships = links.map(([parentCollection, childCollection], index) => ({
    id: `key ${index}`,
    name: '',
    parentCollection,
    childCollection,
  }));

  return { model: { id: 'model', appTarget: 'JSON', modelName: '', buckets, relationships }, boxes, links };
};

/** Places the boxes in rows, in their order and without regard to their lines, for comparison. */
export const placeInRows = ({ boxes }: Schema): readonly ErdBox[] => {
  const perRow = Math.ceil(Math.sqrt(boxes.length));
  return boxes.map((box, index) => ({ ...box, x: (index % perRow) * 450, y: Math.floor(index / perRow) * 1100 }));
};

/**
 * Measures how readable an arrangement is. Crossings are counted between straight lines that join the centres of boxes.
 */
export const judgePicture = (boxes: readonly ErdBox[], links: readonly Link[]) => {
  const { width, height } = getBoundaries(boxes)!;
  const lines = links.map((ends) => ends.map((id) => getCentre(indexById(boxes).get(id)!)) as [Point, Point]);
  let crossings = 0;
  for (const [index, line] of lines.entries()) {
    for (const other of lines.slice(0, index)) if (separates(line, other) && separates(other, line)) crossings += 1;
  }

  return {
    overlaps: countOverlaps(boxes),
    shape: width / height,
    filled: boxes.reduce((sum, box) => sum + box.width * box.height, 0) / (width * height),
    crossings,
  };
};

type Line = readonly [Point, Point];

const separates = (line: Line, [one, other]: Line): boolean => getSide(line, one) * getSide(line, other) < 0;
const getSide = ([from, to]: Line, { x, y }: Point): number =>
  (to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x);
