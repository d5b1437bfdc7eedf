/*
 * Adapts the usual diagram actions to the diagram of definitions, where each box is a field deep
 * in the model instead of an entity. Work on boxes runs within this diagram's own layout and keeps
 * the short paths. Work on the model first has its paths lengthened by the root of the definitions
 * and then goes to the usual actions. The root and the model are read from the state at each call,
 * so the actions stay right when the model changes.
 */
import { checkFeature } from '../../../config/features/features.ts';
import type { DiagramActions, DiagramTarget, FieldPlace } from '../../../diagrams/actions.ts';
import { toItemOfModel } from '../../../diagrams/definitions/asEntities.ts';
import type { IdPath } from '../../../model/ids.ts';
import { toggleRow } from '../../editing/diagramViews/collapseRows.ts';
import { asFittingOf, resizeToContent } from '../../editing/diagramViews/fitBoxes.ts';
import { moveBoxes, resizeBoxes } from '../../editing/diagramViews/moveBoxes.ts';
import { getDefinitionsRoot, onDefinitionsDiagram } from '../../editing/diagramViews/onDefinitionsDiagram.ts';
import { viewRested } from '../../editing/diagramViews/sight.ts';
import { connectFields } from '../../editing/relationships/connectFields.ts';
import { selectBoxes, setSelectedObject } from '../../editing/selection/selectObjects.ts';
import { showModelPage } from '../../editing/tabs/tabActions.ts';
import { type Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { addToSelection, createDiagramActions } from '../page/diagramActions.ts';
import { keepingView } from '../page/selectedByHand.ts';

type Page = Omit<Parameters<typeof createDiagramActions>[0], 'diagramId'>;

/** What a person does on the diagram of definitions. The diagram's paths begin at a box, the model's far above. */
export const createDefinitionsActions = (page: Page): DiagramActions => {
  const { getState } = page;
  // Used for what is done by hand here, while the usual actions get the page itself.
  const dispatch = keepingView(page);
  const usual = createDiagramActions({ ...page, diagramId: undefined });
  // Runs an operation written for entity boxes so that it reads and changes the boxes of this
  // diagram instead.
  const onBoxes = (operation: Thunk): void => dispatch(onDefinitionsDiagram(operation));
  // With the root shop, definitions, the path pet, owner becomes shop, definitions, pet, owner.
  const toPath = (path: IdPath): IdPath => [...getDefinitionsRoot(getState()), ...path];
  const toPlace = <Place extends FieldPlace>(place: Place): Place => ({
    ...place,
    targetPath: toPath(place.targetPath),
  });
  const toTarget = (target: DiagramTarget): DiagramTarget =>
    toItemOfModel(getState().mainModel, target, getDefinitionsRoot(getState())) as DiagramTarget;

  // Handlers that are not replaced below work as on the other diagrams.
  return {
    ...usual,
    // Adding to a selection takes the diagram's own target, as it runs within the diagram. A plain
    // selection runs outside it and needs the target in the model.
    onSelect: (target, how) =>
      how.isAdditive ? onBoxes(addToSelection(target)) : usual.onSelect(toTarget(target), how),
    onSelectBoxes: (ids) => onBoxes(selectBoxes(ids)),
    onOpen: (target) => target.category !== 'decorativeSymbol' && dispatch(openDefinition(toTarget(target))),
    onContextMenu: (target, place, point) => usual.onContextMenu(toTarget(target), place, point),
    onMoveBoxes: (move) => onBoxes(moveBoxes(move)),
    onResizeBoxes: (changes) => onBoxes(resizeBoxes(changes)),
    // The fitting wraps the whole operation instead of going through onBoxes, so that sizes which
    // arrive after a save do not make the file look changed.
    onFitBoxes: (sizes) => dispatch(asFittingOf(sizes, onDefinitionsDiagram(resizeToContent(sizes)))),
    onToggleRow: (key, isExpanded) => onBoxes(toggleRow(key, isExpanded)),
    // Does nothing where the target does not support relationships between definitions.
    onConnect: (connection) => {
      if (!checkFeature(getTarget(getState()), 'relationships.definitionRelationships')) return;
      dispatch(connectFields(connection, getDefinitionsRoot(getState())));
    },
    // A drop has two paths, the field that is dragged and the place it goes to, and both must be
    // lengthened.
    canDropField: (drop) => usual.canDropField({ ...toPlace(drop), path: toPath(drop.path) }),
    onDropField: (drop) => usual.onDropField({ ...toPlace(drop), path: toPath(drop.path) }),
    onRename: (target, name) => usual.onRename(toTarget(target), name),
    // The colour belongs to the box in the diagram, so its button keeps the diagram's target. The
    // others get the item of the model.
    onPressButton: (button, target, place) => {
      if (button === 'open') dispatch(openDefinition(toTarget(target)));
      else usual.onPressButton(button, button === 'color' ? target : toTarget(target), place);
    },
    onView: (view) => dispatch(viewRested({ kind: 'definitions', view })),
    // The place is there only while the drag is over fields. Its key is left out otherwise,
    // instead of being set to undefined.
    onDragFromOutside: ({ fieldPlace, ...drag }) =>
      usual.onDragFromOutside({ ...drag, ...(fieldPlace && { fieldPlace: toPlace(fieldPlace) }) }),
  };
};

const openDefinition = (target: DiagramTarget): Thunk =>
  function openDefinitionAction(dispatch) {
    // Selected before the page changes, so that the page opens with the definition already
    // selected.
    dispatch(setSelectedObject(target));
    dispatch(showModelPage('modeldefinitions'));
  };
