/*
 * Turns the scene into the labels and places that assistive tools get for boxes, containers, notes
 * and relationships. Names are kept in weak maps under the scene's own items, so an unchanged item
 * gets the same object back, and the name of a dropped item can be collected. This relies on a
 * changed item being a new object, not the old one altered in place.
 */
import { getRowOffset, rowHeight } from '../../../diagrams/scene/boxGeometry.ts';
import type { Scene } from '../../../diagrams/scene/scene.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import type { Id } from '../../../model/ids.ts';
import type { BoxName, Name } from '../stage/nameList.tsx';
import type { DiagramTexts } from './texts.ts';

/**
 * The count is kept beside the name because it comes from the lines: a box can stay the same
 * object while it gains or loses a relationship.
 */
const known = new WeakMap<SceneBox, BoxName & { readonly relationships: number }>();

/** What assistive tools say of each box: "school, 14 columns, 36 relationships". Containers and notes come last. */
export const getBoxNames = (scene: Scene, texts: DiagramTexts): readonly BoxName[] => {
  const others = [...scene.containers, ...scene.annotations].map((item) => nameOther(item, texts));
  return [...nameBoxes(scene, texts), ...others];
};

/** What assistive tools say of a relationship: "buys, customers → orders". */
export const getLineName = ({ boxes, lines }: Scene, id: Id | undefined): string | undefined => {
  const line = lines.find((each) => each.id === id);
  const getTitle = (boxId: Id): string | undefined => boxes.find((box) => box.id === boxId)?.title;
  // An unknown id gives undefined. A line without a name is left with its ends alone, as in
  // "customers → orders".
  return line && [line.name, `${getTitle(line.start.id)} → ${getTitle(line.end.id)}`].filter(Boolean).join(', ');
};

const knownOthers = new WeakMap<SceneContainer | SceneAnnotation, BoxName>();

const nameOther = (item: SceneContainer | SceneAnnotation, texts: DiagramTexts): BoxName => {
  const before = knownOthers.get(item);
  if (before) return before;

  const { id, x, y, width, height } = item;
  // A container has no second part, so `text` is undefined and is filtered out. The set drops a
  // repetition where a note's text equals its name.
  const [title, text] = item.kind === 'container' ? [item.title] : [item.symbol.name, item.text];
  // A note without a text shows its name in place of it.
  const label = [...new Set([title, texts.describeKind(item), text])].filter(Boolean).join(', ');
  const name = { id, x, y, width, height, label };
  knownOthers.set(item, name);
  return name;
};

const nameBoxes = ({ boxes, lines }: Scene, texts: DiagramTexts): readonly BoxName[] => {
  const counts = new Map<Id, number>();
  for (const { start, end } of lines) {
    counts.set(start.id, (counts.get(start.id) ?? 0) + 1);
    // A relationship of a box with itself counts once: with one more to another box, that makes
    // two.
    if (end.id !== start.id) counts.set(end.id, (counts.get(end.id) ?? 0) + 1);
  }

  return boxes.map((box) => {
    const { id, x, y, width, height, title, list } = box;
    const relationships = counts.get(id) ?? 0;
    const before = known.get(box);
    if (before?.relationships === relationships) return before;

    const counted = texts.describeBox({ fields: list.rows.length, relationships });
    const label = [title, counted, texts.describeBoxState(box)].filter(Boolean).join(', ');
    // The rows are named when somebody asks for them, which spares the work for boxes nobody
    // enters.
    const name = { id, x, y, width, height, label, relationships, getRows: () => getRowNames(box) };
    known.set(box, name);
    return name;
  });
};

/**
 * Rows aren't cached, so each call builds them anew. A field at depth 0 gets level 2, which leaves
 * level 1 to the box. The place is given from the box's own corner.
 */
const getRowNames = (box: SceneBox): readonly Name[] =>
  box.list.rows.map(({ depth, isExpanded }, index) => {
    const { name, type, keys, marks } = box.list.getTexts(index);
    const label = [name, type, keys, marks].filter(Boolean).join(', ');
    return {
      label,
      level: depth + 2,
      isExpanded,
      x: 0,
      y: getRowOffset(box, index),
      width: box.width,
      height: rowHeight,
    };
  });
