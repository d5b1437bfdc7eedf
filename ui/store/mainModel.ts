import type { Id } from '../../model/ids.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { ItemListName } from '../../model/modelParts.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { createSlice } from './slice.ts';

/** Stands for "no model is open": it belongs to no target. */
export const noModel: Model = { id: '', appTarget: '', modelName: '' };

type ItemOf<Name extends ItemListName> = NonNullable<Model[Name]>[number];

interface Added<Item> {
  readonly items: readonly Item[];
  /** The place before which the items go. At the end when left out. */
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

const withList = (model: Model, name: ItemListName, list: readonly object[]): Model =>
  !model[name] || model[name] === list ? model : { ...model, [name]: list };

declare module './state.ts' {
  interface WindowState {
    readonly mainModel: Model;
  }
}

/**
 * The open model. Every edit changes it in one of these ways: records are added, a record replaces the one with its id,
 * or the whole model is replaced. There is no action that removes an item or adds a relationship alone, because other
 * items refer to them: use `removeObjects` and `withRelationships`. The names by id that files hold
 * (`idToNameHashTable`) are left out: kept beside the items they would have to be copied whole at every edit.
 * `getNameById` finds one, and saving writes them all.
 */
const mainModel = createSlice('mainModel', noModel, {
  modelReplaced: (_, { model }: { readonly model: Model }): Model => omit(model, ['idToNameHashTable']),
  modelPropertiesChanged: (model, changes: Partial<Model>): Model =>
    Object.entries(changes).every(([key, value]) => getProperty(model, key) === value)
      ? model
      : { ...model, ...changes },

  containersAdded: add('buckets'),
  containerReplaced: replace('buckets'),
  entitiesAdded: add('collections'),
  entityReplaced: replace('collections'),
  viewsAdded: add('views'),
  relationshipReplaced: replace('relationships'),
  diagramViewsAdded: add('diagramViews'),
  diagramViewReplaced: replace('diagramViews'),
  annotationsAdded: add('decorativeSymbols'),
});

export const {
  annotationsAdded,
  containerReplaced,
  containersAdded,
  diagramViewReplaced,
  diagramViewsAdded,
  entitiesAdded,
  entityReplaced,
  modelPropertiesChanged,
  modelReplaced,
  relationshipReplaced,
  viewsAdded,
} = mainModel.actions;
