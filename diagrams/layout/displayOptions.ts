import type { DecorativeSymbolRecord } from '../../model/decorativeSymbol.ts';
import type { Id } from '../../model/ids.ts';
import { changeDiagramView, changeErdDefinitions } from '../../model/layoutLists.ts';
import type { DiagramType, DisplayOptions, ErdLayout } from '../../model/layout.ts';

/** The switches for hidden parts of a diagram, and for the order of the others. */
export type DisplaySwitch =
  | 'hideDetails'
  | 'hideFields'
  | 'hideDataTypes'
  | 'isOnlyRequired'
  | 'isOnlyPrimaryKeys'
  | 'hideNonNullableAttributes'
  | 'sortPrimaryKeysToTop'
  | 'hideErdRelationshipsNames'
  | 'hideForeignMaster'
  | 'hideModelViews'
  | 'hideDescriptions'
  | 'hideAnnotations'
  | 'hideRectangles'
  | 'hideDragHandles';

/**
 * The zoom levels that a person can choose as the highest one for simplified boxes. Below the first, texts are too
 * small to be read anyway.
 */
export const sketchyZooms = [0.33, 0.4, 0.5, 0.67, 0.8, 1] as const;

/** The switches that are on by default. Names along lines are hidden, since they make a large diagram hard to read. */
const onAtFirst: ReadonlySet<DisplaySwitch> = new Set(['hideErdRelationshipsNames']);

export const isSwitchedOn = (options: DisplayOptions | undefined, option: DisplaySwitch): boolean =>
  (options?.[option] ?? onAtFirst.has(option)) === true;

/** Returns the notes and rectangles that a diagram hides. */
export const getHiddenSymbols = (
  options: DisplayOptions | undefined,
): ((symbol: DecorativeSymbolRecord) => boolean) => {
  const annotations = isSwitchedOn(options, 'hideAnnotations');
  const rectangles = isSwitchedOn(options, 'hideRectangles');
  return ({ type }) => (type === 'rectangle' ? rectangles : annotations);
};

interface DisplayOptionsChange {
  readonly options: DisplayOptions;
  readonly diagramType: DiagramType;
  readonly diagramId?: Id;
}

/** Replaces all display switches of one diagram. The model's diagram and its graph have the same ones. */
export const setDiagramDisplayOptions = (layout: ErdLayout, change: DisplayOptionsChange): ErdLayout => {
  const { options: displayOptions, diagramType, diagramId } = change;
  if (diagramType === 'erd' || diagramType === 'graph') return { ...layout, displayOptions };
  if (diagramType === 'erdDefinitions')
    return changeErdDefinitions(layout, (definitions) => ({ ...definitions, displayOptions }));

  return diagramId ? changeDiagramView(layout, diagramId, (view) => ({ ...view, displayOptions })) : layout;
};
