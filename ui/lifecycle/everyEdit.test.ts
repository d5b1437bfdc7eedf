/*
 * Runs every example edit on the example shop, once for each built-in target, and checks that the
 * edited model is sound and that its file survives being read and written again. The shop goes
 * through its own file once per target, and each edit starts from that same reading in a new
 * store, so no edit builds on another.
 */
import { expect, test } from 'vitest';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { edits } from '../../testing/edits/exampleEdits.ts';
import { shopLayout, shopModel } from '../../testing/exampleShop.ts';
import { findFaults } from '../../testing/invariants.ts';
import type { Document } from '../../model/document.ts';
import { getDocument } from '../store/document.ts';
import type { WindowServices } from '../store/services.ts';
import { createWindowStore, type Thunk } from '../store/store.ts';
import { findSchemaViolation } from '../../formats/modelFile/findSchemaViolation.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';

const write = (document: Document, target: TargetConfigs): string =>
  prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' });

const read = (text: string): Document => {
  const reading = readModelFile(text, builtInRegistry);
  if (reading.kind !== 'document') throw new Error(reading.message);
  return reading.document;
};

const edit = ({ model, layout }: Document, thunk: Thunk<unknown>): Document => {
  const preloadedState = { mainModel: model, layout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  // Nothing is awaited, so the document returned below holds only what the thunk has changed by
  // the time dispatch returns.
  dispatch(thunk);
  return getDocument(getState());
};

test.each([...builtInRegistry])(
  'whatever is edited in a model of %s is sound, and its file stays as it is',
  (link, target) => {
    const model = { ...shopModel, appTarget: link, dbVendor: target.target.name };
    // The edits thus start from a document as reading a file yields it, not from the example
    // objects themselves.
    const shop = read(write({ model, layout: shopLayout }, target));

    for (const [name, thunk] of Object.entries(edits)) {
      const edited = edit(shop, thunk);
      const text = write(edited, target);
      const faults = [findFaults(edited.model, edited.layout), findSchemaViolation(edited.model, target)];
      // An empty list means no faults, undefined no schema violation; compared as a pair, one
      // failure shows both results.
      expect(faults, name).toEqual([[], undefined]);
      // A line that changed by opening alone would be a difference between versions that nobody made.
      expect(write(read(text), target), name).toBe(text);
    }
  },
);
