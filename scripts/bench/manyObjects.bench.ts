/*
 * Times edits of a generated model with 1250 and then 5000 entities, by dispatching them to a
 * window store without a window. The model of each size is created once, when the module loads,
 * and its ids are collected for the edits. Every run starts a new store from that same model, so
 * no measure depends on the result of another.
 */
import type { Id } from '../../model/ids.ts';
import { changeContainer } from '../../ui/editing/containers/changeContainer.ts';
import { addField } from '../../ui/editing/fields/addFields.ts';
import { removeFields } from '../../ui/editing/fields/removeFields.ts';
import { duplicateSelected } from '../../ui/editing/items/pasteItems.ts';
import { removeObjects } from '../../ui/editing/items/removeObjects.ts';
import { selectAllBoxes } from '../../ui/editing/selection/selectAll.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../../ui/store/store.ts';
import { medianTime, type Measure } from './measure.ts';

const idsOf = (list: readonly { readonly id: Id }[] = []): readonly Id[] => list.map(({ id }) => id);

/** Measures edits of many objects at once. For four times as many objects, they may take four times as long. */
export const measures: readonly Measure[] = [1250, 5000].flatMap((count) => {
  const { model: mainModel, layout } = createLargeModel(count);
  const { collections = [], relationships } = mainModel;
  // Each path leads from an entity to its last field. The empty id stands in for an entity without
  // fields.
  const lastFields = collections.map(({ id, properties }) => [id, properties?.at(-1)?.id ?? '']);
  const measure = (name: string, edit: Thunk<unknown>): Measure => ({
    name,
    run: () =>
      medianTime(() => {
        // The edits run without any services. One that reads a service gets undefined from this
        // object.
        const services = {} as WindowServices;
        // Creating the store is part of the measured time. The result of the edit isn't returned,
        // so medianTime doesn't wait for work that an edit leaves for later.
        createWindowStore({ services, preloadedState: { mainModel, layout } }).dispatch(edit);
      }, 3),
  });

  return [
    measure(`duplicate ${count} entities`, (dispatch) => {
      // The selection must come first, since duplicateSelected isn't told any ids.
      dispatch(selectAllBoxes);
      dispatch(duplicateSelected);
    }),
    measure('  move them to another container', changeContainer({ ids: idsOf(collections), bucketId: undefined })),
    measure('  add a field to one', addField({ path: [collections[0]?.id ?? ''] })),
    measure('  remove a field of each', removeFields({ paths: lastFields })),
    measure('  remove their relationships', removeObjects(idsOf(relationships))),
    measure('  remove them', removeObjects(idsOf(collections))),
  ];
});
