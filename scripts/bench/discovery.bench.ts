/*
 * Times the inference of keys and relationships on generated models, and then the step that adds
 * the result to the model. Both steps run in this process, one after the other, and the second
 * takes what the first has found. Each size is measured with names unique to a table and with
 * names that recur in each container. `words` and `createModel` are declared after `measures`,
 * which works because they are only needed once a `run` is called.
 */
import { createBreather } from '../../common/breathe.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { applyDiscovery } from '../../modelling/discovery/applyDiscovery.ts';
import { detectRelationshipsBySchema } from '../../modelling/discovery/discoverRelationships.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { formatTime, type Measure } from './measure.ts';

export const measures: readonly Measure[] = [1250, 5000].flatMap((count) =>
  [false, true].map((hasNamesakes) => ({
    name: `inferring keys of ${count} tables${hasNamesakes ? ', alike in each container' : ''} (goal at 5000: 10 s)`,
    run: async () => {
      const model = createModel(count, hasNamesakes);
      const entityIds = new Set(model.collections?.map(({ id }) => id));
      const start = performance.now();
      const { primaryKeys, relationships } = await detectRelationshipsBySchema({
        target,
        model,
        entityIds,
        breathe: createBreather(),
      });
      const found = performance.now();
      const keyPaths = primaryKeys.flatMap(({ paths }) => paths);
      await applyDiscovery({ target, model, keyPaths, relationships, breathe: createBreather() });

      const counts = `${primaryKeys.length} keys, ${relationships.length} relationships`;
      return `${formatTime(found - start)} for ${counts}; ${formatTime(performance.now() - found)} to add them`;
    },
  })),
);

const words =
  'sales stock client credit route tariff plant batch claim policy asset ledger price quota shift vendor region account'.split(
    ' ',
  );

/**
 * Creates tables with twenty columns, two of which refer to other tables. All names consist of the same few words, like
 * real ones.
 */
const createModel = (count: number, hasNamesakes: boolean): Model => {
  // Writes the index as three digits of base 18, with a word for each digit: 20 is 0, 1, 2 and
  // becomes `sales_stock_client`. Names repeat after 18 ** 3 = 5832, so 5000 tables still get
  // different ones.
  const nameOf = (index: number): string =>
    [2, 1, 0].map((place) => words[Math.floor(index / words.length ** place) % words.length]).join('_');
  const collections = Array.from({ length: count }, (_, index): Entity => {
    // With namesakes, table 53 gets the names of table 3, but lies in container `in 1` instead of
    // `in 0`. Within a container of 50, names stay unique.
    const own = hasNamesakes ? index % 50 : index;
    const others = Array.from({ length: 17 }, (_, place) => `${nameOf(own * 7 + place)}_amount`);
    // The two references follow from the names alone: table 9 gets `sales_sales_route_id` for
    // table 4 and `main_sales_sales_client_id` for table 2.
    const names = ['id', `${nameOf(own >> 1)}_id`, `main_${nameOf(own >> 2)}_id`, ...others];
    // The id contains `index` and not `own`, so that columns of namesakes remain distinct.
    const properties = names.map((name) => ({ id: `${index} ${name}`, name, type: 'numeric', childType: 'int' }));
    return { id: `${index}`, collectionName: nameOf(own), bucketId: `in ${Math.floor(index / 50)}`, properties };
  });

  return { id: 'model', appTarget: target.target.link, modelName: 'Large', collections };
};
