import type { Id } from './ids.ts';
import { inheritIndex } from './indexById.ts';
import { withChanges } from './objects.ts';
import type { DiagramViewLayout, ErdDefinitionsLayout, ErdLayout } from './layout.ts';

interface Identified {
  readonly id: Id;
}

/**
 * Lays changes over the items that they name.
 * @returns the same list when nothing differs afterwards, so that whatever was made from it stays valid
 */
export const mergeById = <Item extends Identified>(
  list: readonly Item[],
  changes: ReadonlyMap<Id, Partial<Item>>,
): readonly Item[] => {
  let isChanged = false;
  const result = list.map((item) => {
    const merged = withChanges(item, changes.get(item.id));
    if (merged !== item) isChanged = true;
    return merged;
  });

  if (!isChanged) return list;
  inheritIndex(result, list);

  return result;
};

export const hasId = (list: readonly Identified[] | undefined, id: Id): boolean =>
  list?.some((item) => item.id === id) ?? false;

export const findDiagramView = (layout: ErdLayout, diagramId: Id | undefined): DiagramViewLayout | undefined =>
  layout.diagramViews?.find(({ id }) => id === diagramId);

export const changeDiagramView = (
  layout: ErdLayout,
  diagramId: Id,
  change: (view: DiagramViewLayout) => DiagramViewLayout,
): ErdLayout => {
  const view = findDiagramView(layout, diagramId);
  if (!view) return layout;

  const changed = change(view);
  if (changed === view) return layout;

  return { ...layout, diagramViews: layout.diagramViews?.map((each) => (each === view ? changed : each)) };
};

/** The same for the definitions' diagram, which not every model has. */
export const changeErdDefinitions = (
  layout: ErdLayout,
  change: (definitions: ErdDefinitionsLayout) => ErdDefinitionsLayout,
): ErdLayout =>
  layout.erdDefinitions ? withChanges(layout, { erdDefinitions: change(layout.erdDefinitions) }) : layout;
