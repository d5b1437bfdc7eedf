/*
 * Provides random edits that tie a model to a polyglot one: deriving from it or updating, breaking
 * the link, and converting the model so that it depends on its own conversion. The source for
 * deriving is either a random variation of the polyglot shop or the model itself, converted. What
 * a derivation returns goes through `showUpdated`, which brings the layout in line with the added
 * and removed objects and shows both together. The other edits replace the model only.
 */
import { atOnce } from '../../common/breathe.ts';
import { polyglotTarget } from '../../config/builtInTargets.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { withoutBoxes } from '../../modelling/edits/withoutObjects.ts';
import { breakLink } from '../../modelling/polyglot/breakLink.ts';
import type { UpdatedModel } from '../../modelling/polyglot/updating/updateFromSource.ts';
import { canDerive, createLink, getLinks, getObjects, listObjectIds } from '../../modelling/polyglot/links.ts';
import { convertToPolyglot, dependOnPolyglot } from '../../modelling/polyglot/toPolyglot.ts';
import { showChanged } from '../../ui/polyglot/sources.ts';
import { modelReplaced } from '../../ui/store/mainModel.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../polyglotShop.ts';
import type { Chance } from './chance.ts';

export const polyglotEdits: Readonly<Record<string, (chance: Chance) => Thunk<unknown>>> = {
  'derive, or update, from a polyglot model':
    ({ pick, model, target }) =>
    (dispatch) => {
      // The source varies from one run to the next while its path may stay the same, so a later
      // run can find objects added, changed or gone.
      const polyglotModel = vary(pick);
      // Three of the four options keep an object, so most but not all ids tend to be chosen.
      const chosen = new Set(listObjectIds(polyglotModel).filter(() => pick([true, true, true, false])));
      const taking = {
        target: pick([target].filter(canDerive)),
        model,
        polyglotModel,
        normalization: pick([true, false]),
      };
      // 'shop.json' is listed twice to come up more often, which makes it likelier that an edit
      // meets a link from an earlier one. `chosen` is either the random set or left undefined.
      const updated = deriveOrUpdate({
        ...taking,
        path: pick(['shop.json', 'shop.json', 'copy.json']),
        chosen: pick([chosen, undefined]),
      });
      dispatch(showUpdated(updated));
    },
  'derive a normalized copy of the model': ({ pick, model, target: given }) => {
    // A target that can't derive leaves an empty list to pick from. The features are taken from
    // the result, so this check comes before the rest.
    const { featuresConfigJSON: features } = pick([given].filter(canDerive));
    // Enables normalization, since only a few targets have it, and those have little to normalize.
    const target = { ...given, featuresConfigJSON: { ...features, enableComplexTypesNormalization: true } };
    // The model is its own source here, so the derived objects resemble those that it has already.
    const { polyglotModel } = atOnce(convertToPolyglot({ target, polyglotTarget, model, withViews: true }));
    return showUpdated(deriveOrUpdate({ target, model, polyglotModel, path: 'normalized.json', normalization: true }));
  },
  'break the link with a polyglot model':
    ({ pick, model, target }) =>
    (dispatch) =>
      dispatch(modelReplaced({ model: breakLink({ target, model }, pick(getLinks(model))) })),
  'convert to a polyglot model, and depend on it':
    ({ pick, model, target }) =>
    (dispatch) => {
      const targets = { target: pick([target].filter(canDerive)), polyglotTarget };
      pick(model.collections);
      // Kept in a variable because the link is created from `made.own`, the polyglot model of this
      // same conversion, and both go to `dependOnPolyglot`.
      const made = atOnce(convertToPolyglot({ ...targets, model, withViews: pick([true, false]) }));
      dispatch(
        modelReplaced({
          model: atOnce(dependOnPolyglot({ ...targets, made, link: createLink(made.own, 'own.json') })),
        }),
      );
    },
};

export const showUpdated =
  ({ model, addedIds, removedIds }: UpdatedModel): Thunk =>
  (dispatch, getState) => {
    // Boxes of removed objects go first, then those of added ones come in, so the layout fits the
    // new model when both are shown in one dispatch.
    const layout = withoutBoxes(getState().layout, new Set(removedIds));
    dispatch(showChanged({ model, layout: withBoxes(layout, model, addedIds) }));
  };

/** Returns the shop with random changes. */
const vary = (pick: Chance['pick']): Model => {
  // Keeps each item in four of five options, and treats a missing list as an empty one.
  const some = <Item>(items: readonly Item[] = []) => items.filter(() => pick([true, true, true, true, false]));
  const keys = ['sku', 'depot'].map((name) => text(name, { primaryKey: true }));
  // 'stock' goes through the same sieve, so it is itself absent at times. Its key has two fields.
  const entities = some([...polyglotShop.collections!, table('stock', keys)]);

  // Builds new objects at every level that changes, since `polyglotShop` is shared and must stay
  // as it is. Each entity may lose any of its fields, those of its key included, and may gain one:
  // an entity with the id 'stock' would get 'stockNote'.
  return {
    ...polyglotShop,
    collections: entities.map((entity) => ({
      ...entity,
      properties: some([...entity.properties!, text(`${entity.id}Note`)]),
    })),
    views: some(polyglotShop.views),
    definitions: { ...polyglotShop.definitions!, properties: some(polyglotShop.definitions?.properties) },
  };
};

/** Adds boxes directly, since an edit here can't wait for an arrangement. */
const withBoxes = (layout: ErdLayout, model: Model, ids: readonly Id[]): ErdLayout => {
  // All boxes get the same size and corner, so several new ones lie on top of each other. Objects
  // of the model that aren't among the ids get none.
  const createBoxes = (items: readonly { readonly id: Id }[] = []) =>
    items.filter(({ id }) => ids.includes(id)).map(({ id }) => ({ id, x: 0, y: 0, width: 200, height: 100 }));
  const boxesOf = (...kinds: Parameters<typeof getObjects>[1][]) =>
    createBoxes(kinds.flatMap((kind) => getObjects(model, kind)));

  // Entities, views and graph connections share the list `erd`, while containers and decorative
  // symbols each have their own.
  return {
    ...layout,
    erd: [...layout.erd, ...boxesOf('collection', 'view'), ...createBoxes(model.graphConnections)],
    buckets: [...layout.buckets, ...boxesOf('bucket')],
    decorativeSymbols: [...layout.decorativeSymbols, ...boxesOf('decorativeSymbol')],
  };
};
