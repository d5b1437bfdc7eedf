import { expect, test } from 'vitest';
import { vodaravoTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { updateViews } from '../formats/mongoDb/pipeline/updateView.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { canDerive } from '../modelling/polyglot/links.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';
import { createChance, createPicker, NothingToPick } from './edits/chance.ts';
import { editsWithinModel, targetsOfRandomModels as targets } from './edits/createRandomModel.ts';
import { showFollowed } from './edits/polyglotEdits.ts';
import { randomEdits } from './edits/randomEdits.ts';
import { findFaults } from './invariants.ts';
import { takeFrom } from './polyglotShop.ts';

// Whoever looks for faults asks for more: SEEDS=500 vitest run testing/randomUpdates
const seeds = Array.from({ length: Number(process.env['SEEDS'] ?? 2) }, (_, index) => index + 1);
const beginning = ['add a container', 'add an entity', 'add an entity', ...Array<string>(8).fill('add from the menu')];

const open = (target: TargetConfigs, model: Model) => ({
  target,
  store: createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { targets, mainModel: model, layout: emptyLayout },
  }),
});

const edit = (
  { store, target }: { readonly store: WindowStore; readonly target: TargetConfigs },
  pick: ReturnType<typeof createPicker>,
  steps: number,
  names: readonly string[] = [],
): void => {
  for (let step = 0; step < steps; step += 1) {
    const name = names[step] ?? pick(editsWithinModel);
    try {
      store.dispatch(randomEdits[name]!(createChance(target, store.getState().mainModel, pick)));
    } catch (error) {
      if (!(error instanceof NothingToPick)) throw new Error(name, { cause: error });
    }
  }
};

const cases = [...targets.values()]
  .filter((target) => canDerive(target) && target !== vodaravoTarget)
  .flatMap((target) => seeds.map((seed) => ({ link: target.target.link, target, seed })));

test.each(cases)('a $link model follows a polyglot one while both are worked on (seed $seed)', ({ target, seed }) => {
  const pick = createPicker(seed);
  const source = open(vodaravoTarget, getEmptyModel(vodaravoTarget));
  edit(source, pick, 50, beginning);
  const derived = open(target, getEmptyModel(target));
  const normalization = pick([true, false]);
  const follow = (model = derived.store.getState().mainModel) =>
    takeFrom({ target, model, polyglotModel: source.store.getState().mainModel, path: 'source.json', normalization });

  for (let round = 0; round < 4; round += 1) {
    derived.store.dispatch(showFollowed(follow()));
    const { mainModel, layout } = derived.store.getState();
    const faults = findFaults(mainModel, layout, target);
    expect(faults, `Update ${round}: ${faults[0]}`).toEqual([]);
    expect(follow().model === mainModel, `Update ${round} is complete`).toBe(true);

    const write = (model: Model) =>
      prepareModelContentForSave({
        document: { model: updateViews({ target, model }), layout },
        target,
        applicationVersion: '1.0.0',
      });
    const text = write(mainModel);
    const reading = readModelFile(text, targets);
    if (reading.kind !== 'document') throw new Error(reading.message);
    expect(write(reading.document.model).split('\n'), `Update ${round} opens without repairs`).toEqual(
      text.split('\n'),
    );
    const again = follow(reading.document.model);
    expect(again.model === reading.document.model, `Update ${round} is complete in the file`).toBe(true);

    edit(source, pick, 10);
    edit(derived, pick, 10);
  }
});
