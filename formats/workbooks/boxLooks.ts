import { changeBoxes } from '../../diagrams/layout/boxes.ts';
import { setBoxOptions } from '../../diagrams/layout/boxOptions.ts';
import { readColor, toBoxColor, toColorText } from '../../model/color.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { findDiagramView } from '../../model/layoutLists.ts';
import { omit } from '../../model/objects.ts';

/**
 * How a diagram view draws an object, by the keywords of the properties pane and with its colour as a text. Missing
 * values are the default. Only colours belong to the view: all other values apply to the object on each diagram.
 */
export type BoxLook = Readonly<Record<string, unknown>>;

export interface BoxChange {
  readonly diagramId: Id;
  /** The id of the object. */
  readonly id: Id;
  /** An empty value restores the default. */
  readonly look: BoxLook;
}

export const getBoxLook = (layout: ErdLayout, diagramId: Id, id: Id): BoxLook => {
  const color = readColor(indexById(findDiagramView(layout, diagramId)?.entities).get(id)?.color);
  return { ...indexById(layout.options).get(id), ...(color && { color: toColorText(color) }) };
};

/** Changes options of boxes that affect their size. This must happen before the objects get their boxes. */
export const changeBoxOptions = (layout: ErdLayout, changes: readonly BoxChange[]): ErdLayout => {
  const ofObjects = changes.map(({ id, look }) => ({ id, options: omit(look, ['color']) }));
  const alike = Map.groupBy(ofObjects, ({ options }) => JSON.stringify(Object.entries(options)));
  return [...alike.values()].reduce((changed, same) => {
    const [{ options = {} } = {}] = same;
    const ids = Object.keys(options).length > 0 ? same.map(({ id }) => id) : [];
    return setBoxOptions(changed, ids, options);
  }, layout);
};

/** Changes the colours of boxes, after the diagram views have them. */
export const changeBoxColors = (layout: ErdLayout, changes: readonly BoxChange[]): ErdLayout => {
  const colored = changes.filter(({ look }) => 'color' in look);
  return [...Map.groupBy(colored, ({ diagramId }) => diagramId)].reduce<ErdLayout>((changed, [diagramId, own]) => {
    const colors = own.map(({ id, look }) => {
      const color = readColor(look['color']);
      return [id, { color: color ? toBoxColor(color) : {} }] as const;
    });
    return changeBoxes(changed, new Map(colors), diagramId);
  }, layout);
};
