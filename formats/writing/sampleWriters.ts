/*
 * Turns an entity into sample documents and prints them as JSON or YAML. Both writers get single
 * samples from `createDocument`, and their `portions` pull from `createDocuments`, so only one
 * document at a time has to be held. The job's options decide the number of samples, the notation
 * and the quoting.
 */
import type { Entity } from '../../model/entity.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { toYaml } from '../jsonSchema/texts.ts';
import { getSampleDocument } from '../samples/sampleDocument.ts';
import { printJson } from './jsonTexts.ts';
import type { ScriptJob, ScriptWriter } from './writer.ts';

/** Writes samples as JSON. Several documents become a list. If minified, each has its own line. */
export const jsonDocumentWriter: ScriptWriter = {
  entity: async (job, entity) => printDocument(job, await createDocument(job, entity)),
  async *portions(job, entity) {
    // Holds what must precede the next document. Two documents give "[\n" with the first, ",\n"
    // with the second, and then "\n]", so no comma is left at the end.
    let before = '[\n';
    for await (const document of createDocuments(job, entity)) {
      const text = printDocument(job, document);
      yield before + (isMinified(job) ? text : `    ${text.replaceAll('\n', '\n    ')}`);
      before = ',\n';
    }
    yield '\n]';
  },
};

export const yamlDocumentWriter: ScriptWriter = {
  entity: async (job, entity) => toYaml(await createDocument(job, entity), job.options.quotingType),
  async *portions(job, entity) {
    for await (const document of createDocuments(job, entity)) {
      yield `---\n${await toYaml(document, job.options.quotingType)}`;
    }
  },
};

/** As many samples of an entity as requested, each created when the one before has been written. */
export async function* createDocuments(job: ScriptJob, entity: Entity): AsyncGenerator<unknown> {
  // `progress` is awaited before each sample, so a cancellation throws between two documents.
  // `count` becomes the sample's `place`, which starts at 0 as in a single `createDocument`.
  for (let count = 0; count < (job.options.numberOfDocuments ?? 1); count += 1) {
    await job.progress(getNameInDatabase(entity));
    yield createDocument(job, entity, count);
  }
}

export const createDocument = (
  { target, model, options: { fakerLocalization }, evaluateFakes }: ScriptJob,
  collection: Entity,
  place = 0,
): Promise<unknown> => getSampleDocument({ target, model, collection, evaluateFakes, fakerLocalization, place });

const isMinified = ({ options }: ScriptJob): boolean => options.additionalOptions?.['minify'] === true;

const printDocument = (job: ScriptJob, document: unknown): string =>
  printJson(document, {
    isMinified: isMinified(job),
    hasLiterals: job.options.jsonDataType === 'bson',
    hasBareKeys: job.options.additionalOptions?.['objectNotation'] === true,
  });
