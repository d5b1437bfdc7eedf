/*
 * Works out from the geometry of the scene which name is meant, what it reads and what rectangle
 * it takes up there.
 */
import { getKeyColumn, getRowArea, rowIndent } from '../../../diagrams/scene/boxGeometry.ts';
import { hasOwnName } from '../../../diagrams/scene/fieldRows.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import type { TextRuler } from '../../../diagrams/scene/textRuler.ts';
import type { Rectangle } from '../../../model/layout.ts';
import type { DiagramTarget } from '../../../diagrams/actions.ts';
import { getItemTarget, getRowTarget } from './targets.ts';

export interface PaintedName {
  readonly target: DiagramTarget;
  readonly name: string;
  readonly area: Rectangle;
  readonly isTitle: boolean;
}

interface NameQuestion {
  readonly item: SceneBox | SceneContainer | SceneAnnotation;
  /** The row of the field whose name is meant. */
  readonly row: number | undefined;
  readonly ruler: TextRuler;
}

/** The name of an item or field as it is painted; nothing for a field that is only called by its role. */
export const findPaintedName = ({ item, row, ruler }: NameQuestion): PaintedName | undefined => {
  // Containers and notes have no rows, so a row given with them is ignored and their title is
  // meant.
  if (item.kind !== 'box' || row === undefined) {
    const name = item.kind === 'annotation' ? item.symbol.name : item.title;
    // An item 200 wide gives a width of 170, but one 90 wide gives 80 rather than 60, so the area
    // reaches beyond its right edge.
    const area = { x: item.x + 26, y: item.y + 6, width: Math.max(80, item.width - 30), height: 21 };
    return { target: getItemTarget(item), name, area, isTitle: true };
  }
  const field = item.list.rows[row];
  if (!field || !hasOwnName(field)) return undefined;

  const { x, y, width, height } = getRowArea(item, row);
  const start = getKeyColumn(item.list, ruler) + field.depth * rowIndent - 2;
  // However deep the field is nested, the area ends 2 before the row does: with a start of 40 in a
  // row 200 wide, it is 158 wide and ends at 198.
  const area = { x: x + start, y, width: width - start - 2, height };
  return { target: getRowTarget(item, row), name: item.list.getTexts(row).name, area, isTitle: false };
};
