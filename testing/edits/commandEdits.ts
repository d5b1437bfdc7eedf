/*
 * Random edits that act through the commands and diagrams of the window, listed by name. Each
 * takes what can be chosen and returns a thunk, which the caller dispatches to the store. Edits by
 * command first select the picked items and then run the command if the state allows it. Picking
 * from an empty list throws, which makes the caller skip that edit.
 */
import type { ErdBox } from '../../model/layout.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import type { NamingConvention } from '../../modelling/names/conventions/namingOptions.ts';
import { menuCommands } from '../../ui/browser/menus/menuCommands.ts';
import { moveBoxes, resizeBoxes } from '../../ui/editing/diagramViews/moveBoxes.ts';
import { updateDiagramViewData } from '../../ui/editing/diagramViews/updateDiagramView.ts';
import { editingCommands } from '../../ui/editing/editingCommands.ts';
import { removeFromDiagramView } from '../../ui/editing/items/removeObjects.ts';
import { setSelectedObjects } from '../../ui/editing/selection/selectObjects.ts';
import type { CommandId } from '../../ui/frame/commands/commandId.ts';
import { openTab } from '../../ui/editing/tabs/tabActions.ts';
import { namingConventionChanged } from '../../ui/store/options.ts';
import type { Thunk } from '../../ui/store/store.ts';
import type { Chance } from './chance.ts';

/** The commands for selected items, one or several, on any diagram. */
export const commandEdits: Readonly<Record<string, (chance: Chance) => Thunk<unknown>>> = {
  'run a command': ({ pick, objects, fields }) => onSeveral([pick(pick([objects, fields]))], pick(commandsOfOne)),
  'run a command on several objects': ({ pick, objects }) =>
    onSeveral([pick(objects), pick(objects), pick(objects)], pick(commandsOfSeveral)),
  'line up some boxes': ({ pick, objects }) =>
    onSeveral([pick(objects), pick(objects), pick(objects)], pick(['alignLeft', 'distributeVertically'] as const)),
  'run a command on several fields': ({ pick, fields }) =>
    onSeveral([pick(fields), pick(fields), pick(fields)], pick(commandsOfSeveral)),

  'turn to another diagram': ({ pick, model }) => openTab({ id: pick([model, ...(model.diagramViews ?? [])]).id }),
  'choose what a diagram view shows': ({ pick, model, objects }) => {
    // Each object is kept or left out with equal chance, so the view may also end up showing
    // nothing.
    const ids = objects.flatMap(({ path }) => (pick([true, false]) ? path : []));
    return updateDiagramViewData(pick(model.diagramViews).id, { name: 'changed', ids: new Set(ids) });
  },
  'take out of a diagram view': ({ pick, model }) => {
    // A model without diagram views, or a view without entities, throws here and the edit is
    // skipped.
    const { id, entities } = pick(model.diagramViews);
    return removeFromDiagramView([pick(entities)], id);
  },
  'drag a box':
    ({ pick, model }) =>
    (dispatch, getState) => {
      // The boxes are picked inside the thunk because the layout is found only in the state, not
      // among the given choices.
      const { layout } = getState();
      // Undefined stands for the model's own diagram, whose boxes are those of entities and
      // symbols.
      const view = pick([undefined, ...(layout.diagramViews ?? [])]);
      const { id } = pick<ErdBox>(view?.entities ?? [...layout.erd, ...layout.decorativeSymbols]);
      const place = { id, x: pick([-300, 0, 900]), y: pick([-50, 400]) };
      // With two containers, one drag in three on average names no target container, and the
      // property is then left out altogether.
      const targetContainerId = pick([undefined, ...(model.buckets ?? [])])?.id;
      if (pick([true, true, false]))
        dispatch(
          moveBoxes({ boxes: [place], containers: [], ...(targetContainerId && { targetContainerId }) }, view?.id),
        );
      else dispatch(resizeBoxes([{ ...place, width: 300, height: 90 }], view?.id));
    },
  'couple names':
    ({ pick }) =>
    (dispatch, getState) => {
      // Only the coupling, the displayed name and the removal of vowels change. The other naming
      // options are carried over from the state.
      const { namingConvention } = getState().options;
      const nameCoupling = pick<NamingConvention['nameCoupling']>(['no', 'businessToTechnical', 'technicalToBusiness']);
      dispatch(
        namingConventionChanged({
          ...namingConvention,
          nameCoupling,
          displayName: pick(['business', 'technical']),
          businessToTechnicalConversion: { ...namingConvention.businessToTechnicalConversion, removeVowels: true },
        }),
      );
    },
};

/**
 * These work on one item as well as on several, so the list for one item includes them.
 */
const commandsOfSeveral = ['cut', 'copy', 'paste', 'duplicate', 'delete'] as const satisfies readonly CommandId[];

const commandsOfOne = [
  ...commandsOfSeveral,
  'moveUp',
  'moveDown',
  'sortEntities',
  'addRelationship',
  'addRectangle',
  'sendBackward',
  'fitAllBoxes',
  'changePartitionKey',
  'changeSortKey',
  'convertToPatternField',
  'convertToRegularField',
] as const satisfies readonly CommandId[];

/**
 * Selects the items and runs the command on them, as from a menu. The edits above can use this
 * constant before its definition because they are called only after the module has loaded.
 */
const onSeveral =
  (items: readonly SelectedItem[], id: CommandId): Thunk =>
  (dispatch, getState) => {
    // Picks may repeat an item. Keyed by path, the picks a, b, a leave a and b, so nothing is
    // selected twice.
    const unique = new Map(items.map((item) => [item.path.join('/'), item]));
    // The selection has to be in the store before the checks below, which judge the command by the
    // current state.
    dispatch(setSelectedObjects({ selectedObjects: [...unique.values()] }));
    // If both lists have a command of this id, the one from the menus is taken.
    const command = { ...editingCommands, ...menuCommands }[id]!;
    // A command runs only if both checks exist and pass. Otherwise the edit changes nothing but
    // the selection.
    if (command.isVisible?.(getState()) && command.isEnabled?.(getState())) dispatch(command.run);
  };
