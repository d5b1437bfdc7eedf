import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { isSwitchedOn, type DisplaySwitch } from './displayOptions.ts';
import { findDiagramView } from '../../model/layoutLists.ts';
import type { ErdLayout } from '../../model/layout.ts';

/**
 * Finds the diagrams on which these boxes have the same content as on the given one, which comes first. The model's own
 * diagram has no id.
 */
export const findDiagramsAlike = (
  layout: ErdLayout,
  diagramId: Id | undefined,
  boxes: readonly { readonly id: Id }[],
): readonly (Id | undefined)[] => {
  const getSwitches = (id: Id | undefined): string => {
    const { displayOptions } = id ? (findDiagramView(layout, id) ?? {}) : layout;
    return contentSwitches.filter((option) => isSwitchedOn(displayOptions, option)).join();
  };
  const wanted = getSwitches(diagramId);
  const showing = (layout.diagramViews ?? []).filter(({ entities }) => {
    const shown = indexById(entities);
    return boxes.some(({ id }) => shown.has(id));
  });
  const others = [undefined, ...showing.map(({ id }) => id)].filter((id) => id !== diagramId);
  return [diagramId, ...others.filter((id) => getSwitches(id) === wanted)];
};

const contentSwitches: readonly DisplaySwitch[] = [
  'hideDetails',
  'hideFields',
  'hideDataTypes',
  'isOnlyRequired',
  'isOnlyPrimaryKeys',
  'hideNonNullableAttributes',
  'hideDescriptions',
];
