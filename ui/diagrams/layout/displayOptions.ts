/*
 * Stores a complete set of display switches in the part of the layout that belongs to the given
 * diagram type, leaving the rest of the layout as it is.
 */
import type { Id } from '../../../model/ids.ts';
import { changeDiagramView } from './lists.ts';
import type { DiagramType, DisplayOptions, ErdLayout } from './record.ts';

interface DisplayOptionsChange {
  readonly options: DisplayOptions;
  readonly diagramType: DiagramType;
  readonly diagramId?: Id;
}

/** Replaces all display switches of one diagram. The model's diagram and its graph share theirs. */
export const setDiagramDisplayOptions = (layout: ErdLayout, change: DisplayOptionsChange): ErdLayout => {
  // The set is replaced, not merged, so a caller that flips one switch must pass the others along
  // too.
  const { options: displayOptions, diagramType, diagramId } = change;
  if (diagramType === 'erd' || diagramType === 'graph') return { ...layout, displayOptions };
  if (diagramType === 'erdDefinitions') {
    return layout.erdDefinitions ? { ...layout, erdDefinitions: { ...layout.erdDefinitions, displayOptions } } : layout;
  }

  // A missing or unknown diagram id leaves the layout untouched.
  return diagramId ? changeDiagramView(layout, diagramId, (view) => ({ ...view, displayOptions })) : layout;
};
