/*
 * Renames the buckets, collections and views that sit in lists of the model. A rename becomes a
 * change of one item, which is applied to the listed ids, carried into the references to them and
 * stored as one new model. Then the names in that list are checked and boxes are fitted. Renaming
 * one item is a batch of one. Coupling two names takes the same inner path, but skips the lineage
 * step and the fitting to a snippet.
 */
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { changeByIds } from '../../../model/lists.ts';
import type { View } from '../../../model/view.ts';
import { fitToSnippet } from '../../../modelling/edits/fitToSnippet.ts';
import { autoExpandEntities } from '../diagramViews/fitBoxes.ts';
import { modelPropertiesChanged, modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getContainerId } from '../../../modelling/checks/checkAllNames.ts';
import { checkNames } from '../../../modelling/checks/checkNames.ts';
import { changeName, coupleNames, type BusinessKey } from '../../../modelling/names/coupledNames.ts';
import { renameInReferences } from '../../../modelling/names/renameInReferences.ts';
import { withRenameInLineage } from '../items/sources.ts';
import { editFields } from '../fields/editFields.ts';

/** The items that are named in lists of the model. Fields have their siblings elsewhere. */
export type ListedCategory = 'bucket' | 'collection' | 'view';

/**
 * Where a category has its list in the model, and which property holds the business name there:
 * `collectionName` for a collection, `name` for the other two.
 */
const lists = {
  bucket: { name: 'buckets', businessKey: 'name' },
  collection: { name: 'collections', businessKey: 'collectionName' },
  view: { name: 'views', businessKey: 'name' },
} as const satisfies Record<ListedCategory, { readonly name: string; readonly businessKey: BusinessKey }>;

interface Naming {
  readonly category: ListedCategory;
  readonly id: Id;
}

/** Gives an item a business or a technical name, and the other one too when that follows. */
export const renameItem = ({
  id,
  value,
  ...kind
}: Naming & { readonly fieldKeyword: string; readonly value: string }): Thunk =>
  renameItems({ ...kind, names: new Map([[id, value]]) });

interface ManyNames {
  readonly category: ListedCategory;
  readonly fieldKeyword: string;
  readonly names: ReadonlyMap<Id, string>;
}

/** Thousands of items take hardly longer than one. */
export const renameItems = ({ category, fieldKeyword, names }: ManyNames): Thunk =>
  function renameItemsAction(dispatch, getState) {
    const convention = getState().options.namingConvention;
    const { businessKey } = lists[category];
    const ids = [...names.keys()];
    // This only builds the thunk. It is handed to `withRenameInLineage` below instead of being
    // dispatched here. The ids are the keys of `names`, so an id that is changed has its text in
    // the map.
    const rename = changeNames({ category, ids }, (item) =>
      changeName(item, businessKey, { fieldKeyword, value: names.get(item.id) ?? '', convention }),
    );
    const paths = ids.map((id) => [id]);
    dispatch(withRenameInLineage({ category, paths }, rename));
    if (category !== 'collection') return;

    // Each step gets the model that the previous one returned. With ids a and b, the fit of b
    // starts from the model in which a is already fitted, so neither result is lost.
    dispatch(
      editFields(paths, (editing) =>
        ids.reduce((model, id) => fitToSnippet({ ...editing, model }, id, fieldKeyword), editing.model),
      ),
    );
  };

/** Makes one name follow the other from now on; none with an empty text. */
export const coupleItemNames = ({ category, id, follower }: Naming & { readonly follower: string }): Thunk =>
  function coupleItemNamesAction(dispatch, getState) {
    const convention = getState().options.namingConvention;
    dispatch(
      changeNames({ category, ids: [id] }, (item) =>
        coupleNames(item, lists[category].businessKey, { follower, convention }),
      ),
    );
  };

type NamedItem = Container | Entity | View;

const changeNames = (
  { category, ids }: { readonly category: ListedCategory; readonly ids: readonly Id[] },
  change: (item: NamedItem) => NamedItem,
): Thunk =>
  function changeNamesAction(dispatch, getState) {
    const { name } = lists[category];
    const { mainModel: model } = getState();
    const siblings: readonly NamedItem[] = model[name] ?? [];
    const renamed = changeByIds(siblings, new Set(ids), change);
    // Compared by identity: when the same list comes back, nothing is stored, checked or fitted.
    if (renamed === siblings) return;

    // References are renamed in a model that already has the new list, so items and references
    // reach the store together.
    const named = renameInReferences({ ...model, [name]: renamed }, new Set(ids));
    dispatch(modelReplaced({ model: named }));
    // This has to follow the replacement, because the check reads its list from the store.
    dispatch(checkNamesOf(category, ids));
    if (category !== 'bucket') dispatch(autoExpandEntities(ids));
  };

/**
 * Marks wrong and repeated names in one of the model's lists, after whatever changed it.
 * @param changedIds the items that are new there, or named anew
 */
export const checkNamesOf = (category: ListedCategory, changedIds: readonly Id[] = []): Thunk =>
  function checkNamesOfAction(dispatch, getState) {
    const { mainModel: model } = getState();
    const { name } = lists[category];
    const siblings: readonly NamedItem[] = model[name] ?? [];

    // The whole list is passed, not just the changed items, since a new name can also clash with a
    // sibling that was left alone.
    const checked = checkNames({
      target: getTarget(getState()),
      model,
      category,
      siblings,
      groupOf: getContainerId,
      changedIds: new Set(changedIds),
    });
    if (checked !== siblings) dispatch(modelPropertiesChanged({ [name]: checked }));
  };
