/*
 * Applies 60 random edits to a model in a window store and compares the model before and after
 * each one. Every object is then written from the delta, or from the old model if the delta
 * doesn't have it, and must read the same as from the full new model. So an edit that the delta
 * misses shows up as a different text. At the end, the model is saved and opened again, and a
 * comparison with itself must find no changes.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../config/registry/targetRegistry.ts';
import { deltaGroups } from '../../formats/delta/delta.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import { readDelta } from '../../formats/delta/readDelta.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { pick, withChanges } from '../../model/objects.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createChance, createPicker, listSeeds, NothingToPick } from '../../testing/edits/chance.ts';
import { randomEdits } from '../../testing/edits/randomEdits.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { compareModels } from '../../testing/writeAlter.ts';
import type { WindowServices } from '../../ui/store/services.ts';
import { createWindowStore } from '../../ui/store/store.ts';

const seeds = listSeeds(4);
/**
 * The first 15 steps are fixed, so that there are tables and fields by the time that edits are
 * picked at random.
 */
const beginning = ['add a container', 'add an entity', 'add an entity', ...Array<string>(12).fill('add from the menu')];
// The target knows nothing of such views.
const names = Object.keys(randomEdits).filter((name) => !name.includes('duality'));

/** Without foreign keys, which follow their tables, and without the types, which are written once for a schema. */
const writeObject = async (model: Model, id: Id): Promise<string> => {
  const script = await writeDdl(model, {
    format: 'snowflake',
    subject: { level: 'entity', id },
    choices: { foreignKeys: 'ignore', primaryKeys: 'separate' },
  });
  // Neither the order of the lines nor the comma at their ends counts: "a int,\nb int" and "b
  // int,\na int" both become "a int\nb int".
  return script.split(/,?\n/).toSorted().join('\n');
};

/**
 * Leaves out the groups in which nothing changed, so two equal models give an empty object.
 */
const sumUp = (delta: Model) => {
  const changes = pick(readDelta(delta), deltaGroups);
  return pick(
    changes,
    deltaGroups.filter((group) => JSON.stringify(changes[group]) !== '{"old":[],"new":[]}'),
  );
};

test.each(seeds)(
  'a delta has every edit that a script can tell, and all that it takes to write it (seed %i)',
  async (seed) => {
    const choose = createPicker(seed);
    const targets = setConfigsByTarget(builtInRegistry, target);
    const preloadedState = { targets, mainModel: getEmptyModel(target), layout: emptyLayout };
    const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
    // Moves on with each step, so a delta covers one edit and a failure names the step that caused
    // it.
    let old = preloadedState.mainModel;
    for (let step = 0; step < 60; step += 1) {
      const name = beginning[step] ?? choose(names);
      try {
        store.dispatch(randomEdits[name]!(createChance(target, old, choose)));
      } catch (error) {
        // An edit may find nothing that it could change. The step still counts and the comparison
        // still runs, but any other error ends the test.
        if (!(error instanceof NothingToPick)) throw error;
      }
      const present = store.getState().mainModel;
      const delta = readDelta(compareModels(old, present, 'id'));
      const changed = indexById([...delta.entities.new, ...delta.views.new]);
      // A script tells of a changed container in a statement of its own.
      const unchanged = withChanges(old, pick(present, ['buckets']));
      for (const { id } of [...(present.collections ?? []), ...(present.views ?? [])]) {
        // An object that the delta has must be complete there. One that it lacks must not have
        // changed, so the old model has to give the same text.
        const told = await writeObject(changed.has(id) ? delta.new : unchanged, id);
        expect(told, `Step ${step}, ${name}`).toBe(await writeObject(present, id));
      }
      old = present;
    }

    const text = prepareModelContentForSave({
      document: { model: old, layout: emptyLayout },
      target,
      applicationVersion: '6.3.0',
    });
    const opened = readModelFile(text, targets);
    // If the text can't be opened as a document, this is false and the expectation below fails.
    const same = opened.kind === 'document' && compareModels(old, opened.document.model, 'id');
    expect(same && sumUp(same)).toEqual({});
  },
);
