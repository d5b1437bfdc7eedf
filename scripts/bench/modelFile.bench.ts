/*
 * Measures reading and saving model files at two sizes. A generated document becomes text through
 * `write`, and that text is read back or its creation is timed. Models, and the text that is read,
 * are made before `medianTime` starts, so only the conversion counts.
 */
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { builtInRegistry } from '../../config/registry/targetRegistry.ts';
import { readModelFile } from '../../formats/modelFile/readModelFile.ts';
import { prepareModelContentForSave } from '../../formats/modelFile/writeModelFile.ts';
import type { Document } from '../../model/document.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { medianTime, type Measure } from './measure.ts';

const write = (document: Document): string =>
  prepareModelContentForSave({ document, target: mongoDbTarget, applicationVersion: '0.1.0' });

/** Renames one entity, as an example of a small edit before saving. */
const edit = ({ model, layout }: Document): Document => {
  // Only the first entity becomes a new object, while the others keep their identity. Without
  // collections, the list stays empty.
  const [first, ...others] = model.collections ?? [];
  const collections = first ? [{ ...first, collectionName: 'renamed' }, ...others] : [];
  return { model: { ...model, collections }, layout };
};

export const measures: readonly Measure[] = [1250, 5000].flatMap((count) => [
  {
    name: `a model of ${count} entities from the text of its file`,
    run: () => {
      const text = write(createLargeModel(count));
      return medianTime(() => readModelFile(text, builtInRegistry));
    },
  },
  {
    name: `its text for the first save`,
    run: () => {
      const times = 3;
      // Each run pops a document that was not written before. Three times need four documents
      // here, because `pop` on an empty array would give undefined.
      const documents = Array.from({ length: times + 1 }, () => createLargeModel(count));
      return medianTime(() => write(documents.pop() as Document), times);
    },
  },
  {
    name: `its text after one edit`,
    run: () => {
      const document = createLargeModel(count);
      // This first write is not timed. The runs then edit the same document, so they share all
      // entities but the renamed one with it.
      write(document);
      return medianTime(() => write(edit(document)));
    },
  },
]);
