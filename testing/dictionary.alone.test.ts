/*
 * Random models are published to a dictionary server and read back, and what returns must equal
 * what was sent. For each target and seed, a server and a service are started and a random model
 * is created. The model is written as a script, applied, read into an empty model and compared
 * with its source, three times in all. Between rounds it is edited while the server stays the
 * same, so later rounds publish over what is already there.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import type { ComparedRow } from '../compare/visual/comparison.ts';
import { compareModelObjects } from '../compare/visual/compareModels.ts';
import { writeModel } from '../formats/dataDictionary/writeModel.ts';
import type { ServiceContext } from '../formats/databases/service.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { omit } from '../model/objects.ts';
import { getEmptyDefinitions, getEmptyModel } from '../modelling/items/newEntities.ts';
import { dictionaryService } from '../workers/dictionary/dictionaryService.ts';
import { createPicker } from './edits/chance.ts';
import {
  beginning,
  createRandomModel,
  editRandomly,
  editsWithinModel,
  listRandomCases,
} from './edits/createRandomModel.ts';
import { startDictionary } from './servers/dictionaryServer.ts';

// The stand-in's jobs are done at once.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }));

const cases = listRandomCases(2);

test.each(cases)('a $link model comes back as it was published last (seed $seed)', async ({ target, seed }) => {
  // Odd seeds ask for an old server and even ones don't, so the usual seeds 1 and 2 try both for
  // each target.
  await using server = await startDictionary({ hasStewardship: true, isOld: seed % 2 === 1 });
  const service = await dictionaryService({
    connection: { path: server.origin, username: 'ann', dictionaryPassword: 'right' },
    settings: { queryRequestTimeout: 10_000 },
    log: () => {},
    report: () => {},
    findProxy: async () => undefined,
  } as unknown as ServiceContext);
  onTestFinished(service.close);

  // The picker keeps its state between calls, so later rounds continue the seed's sequence of
  // choices, and the same seed repeats the whole run.
  const editing = { target, pick: createPicker(seed), names: editsWithinModel };
  let model = createRandomModel(editing);
  for (let round = 0; round < 3; round += 1) {
    // Some edits leave nothing of a small model, and an empty domain is refused.
    while (!model.buckets?.length && !model.collections?.length) model = editRandomly(model, editing, beginning);
    const { assets, ...others } = await writeModel({ target, model, breathe: async () => {} });
    // The first line holds the model without its assets, and each further line holds one asset.
    const script = [others, ...assets].map((each) => JSON.stringify(each)).join('\n');
    await service.apply?.({ script, database: 'Shop', mayCreateTypes: true });

    // The reader starts without objects but with the ids of the published model and its
    // definitions, so both sides of the comparison agree on these.
    const empty: Model = {
      ...getEmptyModel(target),
      id: model.id,
      definitions: getEmptyDefinitions(model.definitions?.id),
    };
    const request = { target, model: empty, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const selection = { containers: [], includeEmptyCollection: true, includeSystemCollection: false };
    const { parts } = await service.read({ database: 'Shop', ...selection }, request);
    // Definitions arrive as a bare list of fields and are put back into their block, which stays
    // empty if none came.
    const definitions = { ...empty.definitions!, properties: parts.definitions ?? [] };
    const read: Model = { ...empty, ...omit(parts, ['hasLastingIds']), definitions };

    const [left, right] = [model, read].map((each) => ({ model: onlyObjects(each), layout: emptyLayout }));
    const { differences } = atOnce(compareModelObjects({ target, left: left!, right: right! }));
    // A domain holds a model's objects, not what is said of the model itself.
    expect(differences.filter(({ category }) => category !== 'model').map(describe)).toEqual([]);
    // Without a list of first edits, all 25 steps are drawn from the allowed names.
    model = editRandomly(model, { ...editing, steps: 25 });
  }
});

/** The dictionary has no diagrams and no sources of models, and its relationships need both ends. */
const onlyObjects = (model: Model): Model => ({
  ...(omit(model, ['diagramViews', 'decorativeSymbols', 'sources']) as Model),
  relationships: model.relationships?.filter((each) => each.parentCollection && each.childCollection),
});

const describe = ({ category, item, types, properties }: ComparedRow) => ({
  category,
  item,
  types,
  properties: properties.map(({ keyword, oldValue, currentValue }) => [keyword, oldValue, currentValue]),
});
