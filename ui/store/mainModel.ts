import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { ItemListName } from '../../model/modelParts.ts';
import { omit } from '../../model/objects.ts';
import { changeItemAt } from './changeItemAt.ts';
import { createSlice } from './slice.ts';

/** Stands for "no model is open": it belongs to no target. */
export const noModel: Model = { id: '', appTarget: '', modelName: '' };

type ItemOf<Name extends ItemListName> = NonNullable<Model[Name]>[number];

export interface Added<Item> {
  readonly items: readonly Item[];
  /** Before which item they go. At the end when left out. */
  readonly index?: number | undefined;
}

const add =
  <Name extends ItemListName>(name: Name) =>
  (model: Model, { items, index }: Added<ItemOf<Name>>): Model => {
    const list: readonly object[] = model[name] ?? [];
    return items.length > 0 ? { ...model, [name]: list.toSpliced(index ?? list.length, 0, ...items) } : model;
  };

const replace =
  <Name extends ItemListName>(name: Name) =>
  (model: Model, item: ItemOf<Name>): Model => {
    const list: readonly { readonly id: Id }[] = model[name] ?? [];
    return withList(
      model,
      name,
      changeById(list, item.id, () => item),
    );
  };

const remove =
  (name: ItemListName) =>
  (model: Model, ids: readonly Id[]): Model => {
    const removed = new Set(ids);
    const list: readonly { readonly id: Id }[] = model[name] ?? [];
    const rest = list.filter(({ id }) => !removed.has(id));
    return rest.length === list.length ? model : { ...model, [name]: rest };
  };

const withList = (model: Model, name: ItemListName, list: readonly object[]): Model =>
  !model[name] || model[name] === list ? model : { ...model, [name]: list };

/**
 * The open model. Whatever an edit computes, it reaches the model through one of these: a record takes the place of the
 * one with its id, records come, or records go.
 *
 * The names by id that files hold (`idToNameHashTable`) are left out: kept beside the items they would have to be
 * copied whole at every edit. `getNameById` finds one, and saving writes them all.
 */
export const mainModel = createSlice(noModel, {
  modelReplaced: (_, { model }: { readonly model: Model }): Model => omit(model, ['idToNameHashTable']),
  modelPropertiesChanged: (model, changes: Partial<Model>): Model =>
    Object.entries(changes).every(([key, value]) => model[key] === value) ? model : { ...model, ...changes },

  containersAdded: add('buckets'),
  containerReplaced: replace('buckets'),
  containersRemoved: remove('buckets'),

  entitiesAdded: add('collections'),
  entityReplaced: replace('collections'),
  entitiesRemoved: remove('collections'),

  viewsAdded: add('views'),
  viewReplaced: replace('views'),
  viewsRemoved: remove('views'),

  relationshipsAdded: add('relationships'),
  relationshipReplaced: replace('relationships'),
  relationshipsRemoved: remove('relationships'),

  graphConnectionsAdded: add('graphConnections'),
  graphConnectionReplaced: replace('graphConnections'),
  graphConnectionsRemoved: remove('graphConnections'),

  diagramViewsAdded: add('diagramViews'),
  diagramViewReplaced: replace('diagramViews'),
  diagramViewsRemoved: remove('diagramViews'),

  annotationsAdded: add('decorativeSymbols'),
  annotationReplaced: replace('decorativeSymbols'),
  annotationsRemoved: remove('decorativeSymbols'),

  /**
   * A field is another one now. The path may also lead to what holds fields (an entity, a view, a block of
   * definitions): fields are added, moved and removed by replacing their parent.
   */
  fieldReplaced: (model, { path, field }: { readonly path: IdPath; readonly field: TreeItem }): Model =>
    changeItemAt(model, path, () => field),
});

export const {
  annotationReplaced,
  annotationsAdded,
  annotationsRemoved,
  containerReplaced,
  containersAdded,
  containersRemoved,
  diagramViewReplaced,
  diagramViewsAdded,
  diagramViewsRemoved,
  entitiesAdded,
  entitiesRemoved,
  entityReplaced,
  fieldReplaced,
  graphConnectionReplaced,
  graphConnectionsAdded,
  graphConnectionsRemoved,
  modelPropertiesChanged,
  modelReplaced,
  relationshipReplaced,
  relationshipsAdded,
  relationshipsRemoved,
  viewReplaced,
  viewsAdded,
  viewsRemoved,
} = mainModel.actions;
