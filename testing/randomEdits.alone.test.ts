/*
 * Runs seeded random edits on models and checks rules that must survive them. The first test works
 * on a whole window store: an edit that changes the document is checked for faults, undone and
 * redone, and the document is written as a file and read back. The others edit a bare model with
 * editRandomly and watch one thing each: names in texts, names required by alternatives, documents
 * that an alternative accepts, and the stages of views. Some return early once an edit leaves
 * nothing to compare, so a passing seed need not have run all its steps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { couchbaseTarget, mongoDbTarget } from '../config/builtInTargets.ts';
import type { TargetConfigs } from '../config/target.ts';
import { convertEntityToJsonSchema } from '../formats/jsonSchema/writeSchema.ts';
import { findSchemaViolation } from '../formats/modelFile/findSchemaViolation.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { updateViews } from '../formats/mongoDb/pipeline/updateView.ts';
import type { Document } from '../model/document.ts';
import type { Field } from '../model/field.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import { getEmptyModel } from '../modelling/items/newEntities.ts';
import { findDocumentPath } from '../modelling/keys/documentPaths.ts';
import { getDocument, isSameDocument } from '../ui/store/document.ts';
import { redo, undo } from '../ui/store/history.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';
import { findViolations } from '../workers/sampleWorker/findViolations.ts';
import { createChance, createPicker, listSeeds, NothingToPick } from './edits/chance.ts';
import {
  beginning,
  createRandomModel,
  editRandomly,
  listRandomCases,
  targetsOfRandomModels as targets,
} from './edits/createRandomModel.ts';
import { randomEdits } from './edits/randomEdits.ts';
import { entity, field, modelOf } from './documentModels.ts';
import { exampleTarget } from './examplePlugin.ts';
import { findFaults } from './invariants.ts';
import { findTextFaults, losesNameOfCondition } from './namedInTexts.ts';
import { dropWeakReferences } from './dropWeakReferences.ts';

// Undo has to find its way back to states that nobody holds any more.
beforeEach(dropWeakReferences);
afterEach(() => void vi.unstubAllGlobals());

const editsOfARun = 80;

test.each(listRandomCases(4))(
  'random edits of a $link model leave it sound, can be undone, and come back from its file (seed $seed)',
  ({ target, seed }) => {
    const pick = createPicker(seed);
    const preloadedState = { targets, mainModel: getEmptyModel(target), layout: emptyLayout };
    const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });

    for (let step = 0; step < editsOfARun; step += 1) {
      // The model starts empty, so the steps in beginning run first and in order; random picks
      // take over once these are used up.
      const name = beginning[step] ?? pick(Object.keys(randomEdits));
      const before = getDocument(store.getState());
      try {
        store.dispatch(randomEdits[name]!(createChance(target, before.model, pick)));
      } catch (error) {
        // An edit that finds nothing to work on counts as a step without effect. Other errors are
        // thrown again with the step and the name of the edit, keeping the first one as the cause.
        if (!(error instanceof NothingToPick)) throw new Error(`Step ${step}, ${name}`, { cause: error });
      }
      check({ store, target, before, edit: `Step ${step}, ${name}` });
    }
  },
);

/**
 * Undoes the edit and redoes it, so the store ends in the state that it had at the start and the
 * next step can go on from there.
 */
const check = ({
  store: { dispatch, getState },
  target,
  before,
  edit,
}: {
  readonly store: WindowStore;
  readonly target: TargetConfigs;
  readonly before: Document;
  readonly edit: string;
}): void => {
  const after = getDocument(getState());
  // Without a change there is no edit of this step to take back, so undo would reach for an
  // earlier one and the comparison with before would fail.
  if (isSameDocument(after, before)) return;
  const faults = findFaults(after.model, after.layout, target);
  expect(faults, `${edit}: ${faults[0]}`).toEqual([]);

  dispatch(undo);
  expect(getDocument(getState()), edit).toEqual(before);
  dispatch(redo);
  expect(getDocument(getState()), edit).toEqual(after);

  // Views are updated before writing and the version is fixed, so two texts differ only by what
  // the documents hold.
  const write = ({ model, layout }: Document) =>
    prepareModelContentForSave({
      document: { model: updateViews({ target, model }), layout },
      target,
      applicationVersion: '6.3.0',
    });
  const text = write(after);
  const reading = readModelFile(text, targets);
  // If the file can't be opened, the message takes the place of the text, and the last comparison
  // fails with the reason in view.
  const again = reading.kind === 'document' ? write(reading.document) : reading.message;
  expect(findSchemaViolation(after.model, target), edit).toBeUndefined();
  const lines = again.split('\n');
  // Finds the first line that differs from the one at the same index, for the failure message
  // only.
  const changed = text.split('\n').find((line, index) => line !== lines[index]);
  expect(again, `${edit}: opening changes ${changed?.trim()}`).toBe(text);
};

const editsOfNames = [
  'add a field',
  'add from the menu',
  'drag a field',
  'make a definition',
  'refer to a definition',
  'edit a field in the pane',
  'rename a field',
  'let siblings share a name',
  'edit the text of a schema',
  'cut',
  'paste',
  'delete',
];

test.each(
  [exampleTarget, mongoDbTarget, couchbaseTarget].flatMap((target) => listSeeds(8).map((seed) => ({ target, seed }))),
)(
  'checks, filters and queries of a $target.target.link model name the fields that they were written for (seed $seed)',
  ({ target, seed }) => {
    const editing = { target, pick: createPicker(seed) };
    let model = createRandomModel({ ...editing, names: ['add from the menu', 'add a view'], steps: 25 });
    for (let step = 0; step < 40; step += 1) {
      // Steps 0, 3, 6 and so on up to 39 write a text, 14 in all. The steps between them change
      // names and fields that such a text may mention.
      const name = editing.pick(step % 3 === 0 ? ['write a text that names a field'] : editsOfNames);
      const before = model;
      model = editRandomly(model, { ...editing, names: [name], steps: 1 });
      // These edits can take away a field that a condition names. If that happened, the run ends
      // here without failing.
      if (/^(?:cut|delete|drag|edit the text)/.test(name) && losesNameOfCondition(model, before)) return;
      expect(findTextFaults(model), `Step ${step}, ${name}`).toEqual([]);
    }
  },
);

test.each(listSeeds(8))(
  'alternatives require fields by the names that these have in their object (seed %i)',
  (seed) => {
    const editing = { target: mongoDbTarget, pick: createPicker(seed) };
    const ids = ['card', 'iban', 'cash'];
    // The field in an alternative has an id of its own, such as 'required card', but the name
    // card, like the field of the entity. The test finds both by id and compares their names.
    const alternatives = ids.map((id) =>
      field(`by ${id}`, 'document', {
        subschema: true,
        properties: [field(`required ${id}`, 'string', { name: id, required: true })],
      }),
    );
    const either = field('either', 'choice', { choice: 'oneOf', properties: alternatives });
    let model = modelOf([entity('payments', [...ids.map((id) => field(id, 'string')), either])]);
    for (let step = 0; step < 12; step += 1) {
      const name = editing.pick(['rename a field', 'edit a field in the pane', 'cut', 'delete']);
      const [before] = model.collections ?? [];
      model = editRandomly(model, { ...editing, names: [name], steps: 1 });
      const payments = model.collections?.[0];
      if (!payments || !before) return;
      const nameOf = (id: string, owner = payments) => findDocumentPath(model, owner, id)?.names.join('.');
      // A field that is gone has no path, so its removal doesn't count as renaming.
      const isRenamed = (id: string): boolean => {
        const now = nameOf(id);
        return now !== undefined && now !== nameOf(id, before);
      };
      // Whoever renames a field inside an alternative means that one alone.
      if (ids.some((id) => isRenamed(`required ${id}`) && !isRenamed(id))) return;
      const required = ids.filter((id) => nameOf(`required ${id}`) !== undefined);
      // If card is renamed to number, the path of 'required card' must say number as well. A
      // requirement that outlives its field is compared with undefined and fails.
      expect(
        required.map((id) => nameOf(`required ${id}`)),
        `Step ${step}, ${name}`,
      ).toEqual(required.map((id) => nameOf(id)));
    }
  },
);

test.each(listSeeds(10))('what leaves an alternative costs the others none of their documents (seed %i)', (seed) => {
  const editing = { target: mongoDbTarget, pick: createPicker(seed) };
  const names = { card: ['card', 'holder'], iban: ['iban'], cash: ['cash'] };
  const alternatives = Object.entries(names).map(([id, own]) =>
    field(`by ${id}`, 'document', {
      subschema: true,
      additionalProperties: true,
      properties: own.map((name) => field(name, 'string', { required: true })),
    }),
  );
  const either = field('either', 'choice', { choice: 'oneOf', properties: alternatives });
  // The entity and its alternatives allow further fields, so only the required ones tell the
  // alternatives apart.
  const payments = entity('payments', [field('note', 'document', { additionalProperties: true }), either], {
    additionalProperties: true,
  });
  let model = modelOf([payments]);
  for (let step = 0; step < 6; step += 1) {
    model = editRandomly(model, { ...editing, names: ['drag a field', 'cut', 'delete'], steps: 1 });
    const [collection] = model.collections ?? [];
    if (!collection) return;
    const schema = convertEntityToJsonSchema({
      target: mongoDbTarget,
      model,
      collection,
      definitionsRender: 'referenced',
      schemaType: 'standard',
      removeIds: true,
    });
    const left = collection.properties?.find(({ id }) => id === 'either')?.properties ?? [];
    // A copy of an alternative accepts the same documents, and one with nothing but optional fields those of all others.
    const isApart = ({ id, properties = [] }: Field): boolean =>
      Object.hasOwn(names, id.replace('by ', '')) &&
      (properties.length === 0 || properties.some(({ required }) => required));
    // Under oneOf a document must fit exactly one alternative. Once two of them may accept the
    // same document, a refusal proves nothing and the run ends.
    if (!left.every(isApart)) return;
    for (const [id, own] of Object.entries(names)) {
      // Only an alternative with all its fields in their first order is tested, which for card
      // means 'card,holder'. One that is gone gives undefined and is skipped.
      const present = left.find((each) => each.id === `by ${id}`)?.properties?.map((each) => each.id);
      if (present?.join() !== own.join()) continue;
      const document = Object.fromEntries(own.map((each) => [each, 'x']));
      expect(findViolations({ schema, data: document }), `Step ${step}, ${id}`).toEqual([]);
    }
  }
});

// What an entity has in it is nobody's edit of a view, so none of its stages may come or go.
const editsOfEntities = [
  'add a field',
  'add from the menu',
  'change a type',
  'make a definition',
  'refer to a definition',
  'edit the text of a schema',
];

test.each(listSeeds(8))('edits of entities leave the queries of views as they were written (seed %i)', (seed) => {
  const editing = { target: mongoDbTarget, pick: createPicker(seed) };
  const drawn = createRandomModel({ ...editing, names: ['add a view', 'add from the menu'], steps: 30 });
  // Pipelines are written in a second round, when the first has had its chance to add views for
  // them.
  const model = editRandomly(drawn, { ...editing, names: ['write a pipeline'], steps: 10 });
  // Takes quoted names with a dollar sign that stand right before a colon: "$match" as a key
  // counts, "$name" as a value doesn't. Operators inside a stage count too, while names of fields
  // are free to change.
  const listStages = (each: Model) =>
    updateViews({ target: mongoDbTarget, model: each }).views?.map(({ pipeline }) => pipeline?.match(/"\$\w+"(?=:)/g));

  expect(listStages(editRandomly(model, { ...editing, names: editsOfEntities, steps: 20 }))).toEqual(listStages(model));
});
