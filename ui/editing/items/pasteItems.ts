/*
 * Copies selected items to the clipboard state and pastes or duplicates them in the model and on
 * its diagrams. A copy keeps the model and layout it was taken from beside the selected paths, so
 * a paste looks its items up there and not in the model that is open now. Pasting checks the
 * target, then prefers finishing a cut as a move or asking about hidden originals, and otherwise
 * handles fields and whole objects on separate ways. For objects the new model goes into the store
 * first; boxes, diagram views and selection follow, tied together by the map from original ids to
 * the ids of their copies.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import { renameInCopiedPipelines } from '../../../formats/mongoDb/pipeline/renameInPipelines.ts';
import { renameInCopiedQueries } from '../../../formats/sql/writing/renameInQueries.ts';
import type { Id, IdMap } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { fieldCategories, objectCategories } from '../../../model/itemKinds.ts';
import type { Model } from '../../../model/model.ts';
import { takeLostFunctions } from '../../../modelling/items/lostFunctions.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { getBoundaries, moveBy } from '../../../diagrams/geometry/rectangles.ts';
import { changeDiagramView } from '../../../model/layoutLists.ts';
import type { ErdBox, ErdLayout, Point } from '../../../model/layout.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { showToast } from '../../frame/toast/toast.ts';
import { showProblem } from '../../frame/dialogs/messageBox.ts';
import { trackArrival } from '../../host/arrivals.ts';
import { changeLayout } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { findSelectedContainer } from '../containers/selectedContainer.ts';
import { keepApart } from '../diagramViews/keepApart.ts';
import { addToDiagramView, updateGraphConnectionsInDiagramViews } from '../diagramViews/members.ts';
import { pasteFields } from '../fields/pasteFields.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { editInSlices } from '../editInSlices.ts';
import { getSelectedItems, selectAndSeek } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { describeCopy, itemsCopied, type ClipboardState } from './clipboard.ts';
import {
  copyObjects,
  copyObjectsInSlices,
  type CopiedObjects,
  type CopyRequest,
} from '../../../modelling/edits/copyObjects.ts';
import { getAllBoxesFromDbLevel } from '../../../diagrams/layout/containers.ts';
import { moveBoxesToFreePlaces } from '../diagramViews/moveBoxesToFreePlaces.ts';
import { findMoveOfCut } from './moveCutItems.ts';
import { findCopiedFields, findPastePlace } from './pastePlace.ts';
import { findHiddenOriginals, showOriginalsOrPaste } from './showOriginals.ts';
import { addSourcesOfPaste } from './sources.ts';
import { arrangeNested } from '../diagramViews/arrangeNested.ts';

/** Remembers what is selected, to be pasted here or into another model of the same target. */
export const copyToClipboard: Thunk = function copyToClipboardAction(dispatch, getState) {
  const { mainModel: model, layout, selection, openFile } = getState();
  const items = getSelectedItems(selection).filter((item) => canBeCopied(model, item));
  // A selection in which nothing can be copied leaves the earlier copy in the clipboard.
  if (items.length > 0) dispatch(itemsCopied({ items, model, layout, filePath: openFile.path }));
};

/**
 * The category decides for buckets, objects and fields. A line is told by its id instead, which
 * has to be among the relationships of the model.
 */
export const canBeCopied = (model: Model, item: SelectedItem): boolean =>
  item.category === 'bucket' ||
  objectCategories.has(item.category) ||
  fieldCategories.has(item.category) ||
  isLine(model, item);

/** A relationship or an edge of a graph. Copied alone, it joins the same entities once more. */
export const isLine = (model: Model, { path }: SelectedItem): boolean =>
  path.length === 1 && indexById(model.relationships).has(path[0] ?? '');

interface PastePlace {
  /** Where on the diagram in front the boxes go. Beside the originals when left out. */
  readonly position?: Point | undefined;
}

/** Nothing when something else was copied since, such as a text in another program: that is what the person means. */
export const pasteLatestCopy = (place?: PastePlace): Thunk<unknown> =>
  function pasteLatestCopyAction(dispatch, getState, { host }) {
    // This only builds the action. It reads the state when it is dispatched, so after a search it
    // works with the selection and diagram of that later moment.
    const paste = pasteFromClipboard(place);
    // Without a clipboard of the system, as in a command, nothing else can be copied.
    const search = host?.systemClipboard?.has(describeCopy(getState().clipboard));
    if (!search) return dispatch(paste);
    // When the search finds that the copy is no longer there, the promise resolves to false and
    // the model stays untouched.
    const pasting = search.then((isThere) => isThere && dispatch(paste));
    trackArrival(pasting);
    return pasting;
  };

/** Pastes into what is selected: fields into an item that can hold them, entities into a container. */
export const pasteFromClipboard = ({ position }: PastePlace = {}): Thunk =>
  function pasteFromClipboardAction(dispatch, getState) {
    const { clipboard, mainModel } = getState();
    // A clipboard without a model passes this check and ends in pasteItems, which does nothing
    // without a source.
    if (clipboard.model && clipboard.model.appTarget !== mainModel.appTarget) {
      void dispatch(tellOfOtherTarget(clipboard, clipboard.model));
      return;
    }
    // A cut that can be finished as a move wins over everything else, so hidden originals are
    // looked for only when there is none.
    const move = findMoveOfCut(getState(), position);
    const hidden = move ? [] : findHiddenOriginals(getState());
    // The action is built before the question about hidden originals is asked, so it keeps the
    // present clipboard even if the answer comes after another copy.
    const pasteCopy = pasteItems(getState().clipboard, position);
    if (hidden.length > 0) void dispatch(showOriginalsOrPaste({ hidden, position, pasteCopy }));
    else dispatch(move ?? pasteCopy);
  };

const tellOfOtherTarget = ({ items }: ClipboardState, source: Model): Thunk<Promise<unknown>> =>
  function tellOfOtherTargetAction(dispatch, getState) {
    const { mainModel, targets } = getState();
    const nameTarget = ({ appTarget = '' }: Model): string => {
      // The title goes before the name. A target that isn't in the store's map is shown by its
      // appTarget key.
      const { title, name } = targets.get(appTarget)?.target ?? { name: appTarget };
      return title ?? name;
    };
    // The last id of a path is the item itself, so a field appears by its own name and not by that
    // of its entity. The names come from the source model, where these ids belong.
    const names = nameCopied(
      source,
      items.map(({ path }) => path.at(-1) ?? ''),
    );
    const values = { names, source: nameTarget(source), target: nameTarget(mainModel) };
    const message = getText('MODAL_WINDOW___PASTE_OF_OTHER_TARGET', values);
    return dispatch(showProblem(getText('MAIN_MENU___PASTE'), message));
  };

const nameCopied = (source: Model, ids: readonly Id[]): string =>
  shortenList(ids.map((id) => getNameById(source, id) ?? '')).join(', ');

/** Copies what is selected to a place beside it. The clipboard stays as it is. */
export const duplicateSelected: Thunk = function duplicateSelectedAction(dispatch, getState) {
  // Source and destination are the same model here, and without a position the copies look for
  // free places near their originals. A field that is selected is its own original, so
  // findPastePlace puts the copy beside it and not into it.
  const { mainModel: model, layout, selection } = getState();
  dispatch(pasteItems({ items: getSelectedItems(selection), model, layout }));
};

const pasteItems = ({ items, model: source, layout }: ClipboardState, position?: Point): Thunk =>
  function pasteItemsAction(dispatch) {
    const [first] = items;
    if (!first || !source || !layout) return;

    // The first item's category decides for the whole list. Objects are then known by the first id
    // of their path alone, while fields need the whole path.
    dispatch(
      fieldCategories.has(first.category)
        ? pasteCopiedFields(items, source)
        : pasteObjects({ ids: items.flatMap(({ path: [id] }) => id ?? []), source, sourceLayout: layout, position }),
    );
  };

const pasteCopiedFields = (items: readonly SelectedItem[], source: Model): Thunk =>
  function pasteCopiedFieldsAction(dispatch, getState) {
    const { mainModel: model, selection } = getState();
    // The paths of the items are valid in the source model, whereas the place to paste is looked
    // for in the model that is open now.
    const fields = findCopiedFields(source, items);
    const selected = selection.selectedObject;
    const place = findPastePlace({ target: getTarget(getState()), model, fields, source, selected });
    // There is no place when the selected item isn't in the model or is of a category that can't
    // hold fields. Then nothing is pasted.
    if (place) dispatch(pasteFields({ ...place, fields, source }));
  };

interface PastedObjects extends PastePlace {
  /**
   * Ids in the source model. Those of the copies are known only once copyObjects has returned its
   * idMap.
   */
  readonly ids: readonly Id[];
  readonly source: Model;
  readonly sourceLayout: ErdLayout;
}

const pasteObjects = (pasted: PastedObjects): Thunk =>
  function pasteObjectsAction(dispatch, getState) {
    const { ids, source } = pasted;
    const { mainModel } = getState();
    const selected = findSelectedContainer(getState());
    // A selected container takes the copies unless it is copied itself. Right after copying bucket
    // A, for example, A is still selected and also in ids, so it isn't taken as the container of
    // its own copy.
    const bucketId = selected && !ids.includes(selected) ? selected : findOwnContainer(source, mainModel, ids);
    const request: CopyRequest = {
      target: getTarget(getState()),
      source,
      model: mainModel,
      ids,
      bucketId,
      convention: getState().options.namingConvention,
    };
    const chosen = new Set(ids);
    // An entity counts if it was chosen itself or if its bucket was. One chosen bucket with 400
    // collections is therefore above the limit, although ids holds a single id.
    const entities = source.collections?.filter(({ id, bucketId }) => chosen.has(id) || chosen.has(bucketId ?? ''));
    // Exactly 300 entities are still copied in one go, 301 in slices. Both ways end in addCopies
    // with the same arguments.
    if ((entities?.length ?? 0) > mostAtOnce)
      void dispatch(
        editInSlices({
          title: getText('MAIN_MENU___PASTE'),
          // The model that is handed in takes the place of the one in the request, which was read
          // before the slices began.
          compute: (model) => copyObjectsInSlices({ ...request, model }),
          apply: (copied) => addCopies(copied, pasted),
        }),
      );
    else dispatch(addCopies(copyObjects(request), pasted));
  };

/** Copying more entities takes longer than a person notices. */
const mostAtOnce = 300;

const addCopies = (
  { model: copied, idMap, copies }: CopiedObjects,
  { ids, source, sourceLayout, position }: PastedObjects,
): Thunk =>
  function addCopiesAction(dispatch, getState) {
    // Lines that were copied alone need the same entities.
    if (!ids.some((id) => idMap[id])) {
      // One requested id with a copy is enough to go on. Only when none has one does the paste
      // stop here, before anything in the store has changed.
      const message = getText('MODAL_WINDOW___PASTE_WITHOUT_ENDS', { names: nameCopied(source, ids) });
      void dispatch(showProblem(getText('MAIN_MENU___PASTE'), message));
      return;
    }

    // The result of the renaming in queries goes through the renaming in pipelines, so the model
    // that is stored has both.
    const renamed = renameInCopiedPipelines(renameInCopiedQueries(copied, source, idMap), source, idMap);
    const { collections = [], views = [] } = renamed;
    // Only the copied entities and views are handed over, not those that the model had before.
    const model = takeLostFunctions(
      renamed,
      source,
      [...collections, ...views].filter(({ id }) => copies.has(id)),
    );
    const { diagramId } = getShownDiagram(getState());
    // The layout is kept from before the first change, as keepApart gets it at the end to compare
    // with.
    const { layout: before } = getState();

    // The copies have to be in the model before the steps below, which refer to them by their new
    // ids.
    dispatch(modelReplaced({ model }));
    dispatch(addSourcesOfPaste({ idMap }, source));
    for (const each of ['bucket', 'collection', 'view'] as const) dispatch(checkNamesOf(each, [...copies]));
    // With a diagram view in front, the position is a point on that view. The boxes on the model's
    // own diagram then get no position and start at the coordinates of their originals.
    dispatch(
      changeLayout((layout) =>
        copyBoxes({ layout, source: sourceLayout, idMap, position: diagramId ? undefined : position, diagramId }),
      ),
    );
    // The first requested id stands for the whole group. If it has no box on the diagram in
    // question, there is no point to stay near.
    const findOriginal = (shownId?: Id): Point | undefined =>
      indexById(getAllBoxesFromDbLevel(sourceLayout, shownId)).get(ids[0] ?? '');
    // Boxes that were just put at a chosen position on the model's own diagram stay there. In the
    // other cases they would lie on their originals, so they move to free places.
    if (!position || diagramId) dispatch(moveBoxesToFreePlaces({ ids: [...copies], near: findOriginal() }));
    if (diagramId) {
      // The copies become members of the view first, so that the next step finds boxes there to
      // move.
      dispatch(addToDiagramView(diagramId, getMembers(model, copies)));
      dispatch(moveBoxesToFreePlaces({ ids: [...copies], diagramId, near: position ?? findOriginal(diagramId) }));
    }
    // A line that was copied alone joins entities that other diagram views show, too.
    dispatch(updateGraphConnectionsInDiagramViews);
    // Only collections with a parentCollection are nested, so views, symbols and buckets drop out
    // here.
    dispatch(arrangeNested([...copies].filter((id) => indexById(model.collections).get(id)?.parentCollection)));
    dispatch(keepApart(before));
    // Originals without a copy are left out of the selection. The category is asked of the new
    // model, as the source doesn't know the ids of the copies.
    const pasted = ids.flatMap((id) => {
      const copy = idMap[id];
      return copy ? [{ category: getItemCategory(model, [copy]), path: [copy] }] : [];
    });
    dispatch(selectAndSeek(pasted));
    // A relationship was left behind if its child entity has a copy but it has none itself.
    // Copying orders without the customers it refers to lists that relationship, whereas copying
    // customers alone doesn't, since there only the parent is copied.
    const left = source.relationships?.filter((each) => idMap[each.childCollection ?? ''] && !idMap[each.id]) ?? [];
    if (left.length > 0) {
      const names = shortenList(left.map(({ name = '' }) => name)).join(', ');
      dispatch(showToast(getText('MODAL_WINDOW___PASTED_WITHOUT', { names })));
    }
  };

/** Copies go beside their originals, as long as there is a container to go into. */
const findOwnContainer = (source: Model, model: Model, ids: readonly Id[]): Id | undefined => {
  const copied = new Set(ids);
  // One original decides for all copies. Collections are searched first, then views, then symbols,
  // whatever the order of the ids.
  const original = [source.collections, source.views, source.decorativeSymbols]
    .flatMap((list: readonly { readonly id: Id; readonly bucketId?: Id }[] = []) => list)
    .find(({ id }) => copied.has(id));

  // The bucket has to exist in the model that is pasted into. In another model without that id,
  // the copies get no container from here.
  return indexById(model.buckets).get(original?.bucketId ?? '')?.id;
};

const getMembers = (
  model: Model,
  copies: ReadonlySet<Id>,
): { readonly entities: readonly Id[]; readonly buckets: readonly Id[] } => {
  const idsOf = (list: readonly { readonly id: Id }[] = []): readonly Id[] =>
    list.flatMap(({ id }) => (copies.has(id) ? [id] : []));

  // Decorative symbols go among the entities, because a diagram view keeps notes in that same
  // list.
  return {
    entities: [...idsOf(model.collections), ...idsOf(model.views), ...idsOf(model.decorativeSymbols)],
    buckets: idsOf(model.buckets),
  };
};

interface BoxCopies extends PastePlace {
  readonly layout: ErdLayout;
  readonly source: ErdLayout;
  readonly idMap: IdMap;
  /** The diagram view in front. */
  readonly diagramId: Id | undefined;
}

/** The copies stand to one another as the originals do. */
const copyBoxes = ({ layout, source, idMap, position, diagramId }: BoxCopies): ErdLayout => {
  // A copied box keeps everything but its id. Boxes whose original has no copy are skipped.
  const copy = <Box extends Point & { readonly id: Id }>(list: readonly Box[]): readonly Box[] =>
    list.flatMap((box) => (idMap[box.id] ? [{ ...box, id: idMap[box.id] ?? '' }] : []));
  const erd = copy(source.erd);
  const buckets = copy(source.buckets);
  // Notes that explain one diagram aren't copied to others: their copies stand on the diagram in front.
  const ofViews = copy(findNotesOfViews(source));
  const decorativeSymbols = [...copy(source.decorativeSymbols), ...(diagramId ? [] : ofViews)];
  // Entities and symbols set the corner that goes to the position; the first bucket does so only
  // when there are none. If the area starts at (100, 40) and the position is (300, 200), the
  // offset is (200, 160), and a box at (150, 90) lands on (350, 250).
  const area = getBoundaries([...erd, ...decorativeSymbols]) ?? buckets[0];
  const offset = position && area ? { x: position.x - area.x, y: position.y - area.y } : { x: 0, y: 0 };
  const move = <Box extends Point>(box: Box): Box => moveBy(box, offset);

  // Nodes of the graph move by 30 both ways whatever the position, so one at (10, 20) is copied to
  // (40, 50). A layout without a graph view doesn't get one.
  const { graphView } = layout;
  // The changed diagram views have to be spread first, as that result is a whole layout whose
  // lists are replaced by the longer ones below.
  return {
    ...changeDiagramView(layout, diagramId ?? '', (view) =>
      ofViews.length > 0 ? { ...view, entities: [...view.entities, ...ofViews.map(move)] } : view,
    ),
    ...(graphView && {
      graphView: {
        ...graphView,
        erd: [...graphView.erd, ...copy(source.graphView?.erd ?? []).map((node) => moveBy(node, { x: 30, y: 30 }))],
      },
    }),
    erd: [...layout.erd, ...erd.map(move)],
    buckets: [...layout.buckets, ...buckets.map(move)],
    decorativeSymbols: [...layout.decorativeSymbols, ...decorativeSymbols.map(move)],
    ...(source.options && {
      options: [...(layout.options ?? []), ...source.options.flatMap((entry) => copyEntry(entry, idMap))],
    }),
  };
};

/** The boxes that the model's own diagram lacks, each once. */
const findNotesOfViews = (layout: ErdLayout): readonly ErdBox[] => {
  // Adding to a set returns the set, which is truthy, so the filter keeps an id and remembers it
  // in one step. With a known and views holding a, n and n again, only the first n is left.
  const known = new Set([...layout.erd, ...layout.decorativeSymbols].map(({ id }) => id));
  return (layout.diagramViews ?? [])
    .flatMap(({ entities }) => entities)
    .filter(({ id }) => !known.has(id) && known.add(id));
};

/**
 * The result is a list so that flatMap drops entries whose original has no copy.
 */
const copyEntry = <Entry extends { readonly id: Id }>(entry: Entry, idMap: IdMap): readonly Entry[] => {
  const id = idMap[entry.id];
  return id ? [{ ...entry, id }] : [];
};
