/*
 * Writes a random model and opens it, makes the copy for strangers from that, and checks the
 * copy's file. The copy may have no faults that the original lacks, has to survive opening and
 * writing unchanged, and may contain none of the longer original ids.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../common/breathe.ts';
import { readModelFile } from '../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../formats/modelFile/writeModelFile.ts';
import { obfuscateModel } from '../formats/obfuscation/obfuscate.ts';
import type { Document } from '../model/document.ts';
import { emptyLayout } from '../model/layout.ts';
import { collectIds } from '../model/replaceIds.ts';
import { createPicker } from './edits/chance.ts';
import { createRandomModel, listRandomCases, targetsOfRandomModels } from './edits/createRandomModel.ts';
import { findFaults } from './invariants.ts';

test.each(listRandomCases(3))(
  'a copy of a $link model for strangers opens without repairs, and has none of its ids (seed $seed)',
  ({ target, seed }) => {
    const write = (document: Document) => prepareModelContentForSave({ document, target, applicationVersion: '6.3.0' });
    const open = (text: string): Document => {
      const reading = readModelFile(text, targetsOfRandomModels);
      if (reading.kind !== 'document') throw new Error(reading.message);
      return reading.document;
    };
    const model = createRandomModel({ target, pick: createPicker(seed) });
    // Writing and opening first gives the original the form that a file has after reading, so that
    // differences found later come from the copy.
    const original = open(write({ model, layout: emptyLayout }));
    const copy = atOnce(obfuscateModel(original, target));
    const text = write(copy);

    // Without its layout, the original may lack boxes.
    const listFaults = (document: Document) =>
      findFaults(document.model, document.layout, target).map((fault) => fault.replaceAll(/[\da-f-]{36}/g, 'it'));
    // Ids are replaced by "it" in the messages, because the copy has others and the same fault
    // would read differently.
    const known = listFaults(original);
    expect(listFaults(copy).filter((fault) => !known.includes(fault))).toEqual([]);
    // A repair made on opening would show up as a difference in the text.
    expect(write(open(text))).toBe(text);
    // Ids of up to nine characters are passed over, as such short texts may occur in a file by
    // chance.
    expect([...collectIds(original)].filter((id) => id.length > 9 && text.includes(id))).toEqual([]);
  },
);
