/*
 * Finds a page on which an object can be seen, and changes the page, the hidden containers and the
 * selection to match. The steps run in that order because the containers to show are those of the
 * diagram in front after the page change. The page in front is kept where it already shows the
 * object.
 */
import { checkFeature } from '../../../config/features/features.ts';
import { createContainerFinder } from '../../../diagrams/layout/containers.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { modelPageShown, topTabShown } from '../../store/centralPane.ts';
import { getOpenTabs, getShownDiagram } from '../../store/openTabs.ts';
import { selectionChanged } from '../../store/selection.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getHiddenContainers, hideContainers } from '../diagramViews/hiddenContainers.ts';

/** Takes a person to an object: shows a page that has it, selects it, and brings it into sight. */
export const goToObject = ({ category, path }: SelectedItem): Thunk =>
  function goToObjectAction(dispatch, getState) {
    const { id, page } = findPage(getState(), { category, path }) ?? {};
    if (page) dispatch(id === undefined ? modelPageShown(page) : topTabShown({ id, page }));
    dispatch(showContainersOf(path[0] ?? ''));
    // An earlier selection of several things is emptied, since commands would otherwise go on
    // working on those instead of this object.
    dispatch(selectionChanged({ selectedObject: { category, path, isSought: true }, selectedObjects: [] }));
  };

/**
 * Reads the state only when dispatched, so it sees the diagram that goToObject has just brought to
 * the front.
 */
const showContainersOf = (id: Id): Thunk =>
  function showContainersAction(dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    const hidden = getHiddenContainers(getState(), diagramId);
    if (hidden.length === 0) return;

    const { mainModel } = getState();
    // The id itself is included because the object sought may be a hidden container. With "sales"
    // and "archive" hidden, going to "sales" leaves only "archive" in the list.
    const needed = new Set([id, ...getBoxIds(mainModel, id).map(createContainerFinder(mainModel))]);
    const others = hidden.filter((each) => !needed.has(each));
    if (others.length < hidden.length) dispatch(hideContainers(others, diagramId));
  };

/** A relationship is in sight where both of its ends are. */
const getBoxIds = ({ relationships }: Model, id: Id): readonly Id[] => {
  const relationship = indexById(relationships).get(id);
  return relationship ? [relationship.parentCollection ?? '', relationship.childCollection ?? ''] : [id];
};

interface Page {
  /** The id of the object whose tab has the page; none for the model's. */
  readonly id?: Id;
  readonly page: string;
}

/** Undefined if the page in front shows the object. */
const findPage = (state: WindowState, { category, path: [id = '', second] }: SelectedItem): Page | undefined => {
  const { mainModel: model } = state;
  const { shown, modelPage } = getOpenTabs(state);
  const entity = indexById(model.collections).get(id);
  // Without the check that there is a second id, a path to the model alone would match a model
  // that has no external definitions, as undefined equals undefined.
  if (id === model.id && second && second === model.externalDefinitions?.id) return { page: 'externaldefinitions' };
  if (id === model.id) return second === model.definitions?.id ? { page: 'modeldefinitions' } : undefined;
  if (entity && second !== undefined && second === entity.definitions?.id) return { id, page: 'internaldefinitions' };

  const usual = checkFeature(getTarget(state), 'graphDB') ? 'graphdiagram' : 'diagram';
  const front = shown?.page ?? modelPage;
  // From a page that is no diagram, an object with a tab opens on its schema. Relationships are
  // excluded by category, because a graph connection shares the id of its relationship and would
  // be found here.
  if (front !== 'diagram' && front !== 'graphdiagram') {
    const hasTab = entity ?? indexById(model.views).get(id) ?? indexById(model.graphConnections).get(id);
    return hasTab && category !== 'relationship' ? { id, page: 'schema' } : { page: usual };
  }
  if (category === 'bucket') return { page: front };

  const members = shown && indexById(model.diagramViews).get(shown.id)?.entities;
  // A relationship needs both ends in the diagram view. Otherwise the page is returned without an
  // id, which means the model's own diagram.
  return !shown || getBoxIds(model, id).every((box) => members?.includes(box)) ? undefined : { page: front };
};
