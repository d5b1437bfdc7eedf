/*
 * Writes the N1QL script of one bucket: a note that the bucket must exist, then its indexes, and,
 * if the job asks for samples, a second script with INSERT statements. The bucket's name is
 * cleaned once and handed to both parts, so that they address the same bucket. The entities are
 * handled one after another, as they share the set of document keys.
 */
import { printLongNumbers } from '../../common/bson/longNumbers.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import { toPlainValues } from '../jsonSchema/texts.ts';
import { includesSamples, samplesTitle, withoutDeactivatedFields } from '../writing/activeSamples.ts';
import { commentInline } from '../writing/comments.ts';
import { isItemActivated } from '../writing/deactivated.ts';
import { createDocuments } from '../writing/sampleWriters.ts';
import type { ChosenContainer, Script, ScriptJob, ScriptWriter } from '../writing/writer.ts';
import { getKeyFieldSample } from './documentKey.ts';
import { quoteName, writeIndexes } from './writeIndexes.ts';

/** Writes N1QL: the indexes of a bucket, and samples of its documents. No statement can create the bucket itself. */
export const couchbaseWriter: ScriptWriter = {
  container: (job, chosen) => getBucketScript(job, chosen),
};

const getBucketScript = async (job: ScriptJob, { container, entities }: ChosenContainer): Promise<Script> => {
  if (!container) return '';

  const bucketName = getValidBucketName(container);
  const note = commentInline(`The bucket ${quoteName(bucketName)} must exist: create it before you run this script.`);
  const script = [note, ...writeIndexes(job.model, container, bucketName)].join('\n\n');
  if (!includesSamples(job)) return script;

  const inserts = [];
  // One set serves all entities, because their documents go into the same bucket, where a key must
  // be unique.
  const keys = new Set<string>();
  for (const entity of entities) inserts.push(...(await writeInserts(job, entity, { bucketName, keys })));
  return [
    { title: 'Couchbase script', script },
    { title: samplesTitle, script: inserts.join('\n\n') },
  ];
};

/**
 * The code goes before the name unless it is empty. "my sales" becomes "my_sales", and anything
 * after 100 characters is cut.
 */
const getValidBucketName = ({ code, name = '' }: Container): string =>
  (code || name).replace(/[^\w.%-]/g, '_').slice(0, 100);

const writeInserts = async (
  whole: ScriptJob,
  given: Entity,
  { bucketName, keys }: { readonly bucketName: string; readonly keys: Set<string> },
): Promise<readonly string[]> => {
  const [job, entity] = withoutDeactivatedFields(whole, given);
  const inserts = [];
  for await (const document of createDocuments(job, entity)) {
    const data = toPlainValues(document);
    const sample = await getKeyFieldSample(job, entity, data);
    // The server refuses a key that the bucket has already.
    const key = keys.has(sample) ? `${sample}-${keys.size + 1}` : sample;
    // The final key is stored, not the sample, so the set grows with each new key: three documents
    // with the sample "a" get "a", "a-2" and "a-3".
    keys.add(key);

    // JSON escapes line breaks within strings, so the replacement only indents the layout.
    const content = printLongNumbers(JSON.stringify(data, undefined, '\t')).replaceAll('\n', '\n\t');
    const values = `${JSON.stringify(key)}, ${content}`;
    const insert = `INSERT INTO ${quoteName(bucketName)} (KEY, VALUE)\n\tVALUES (${values});`;
    inserts.push(isItemActivated(entity) ? insert : commentInline(insert));
  }
  return inserts;
};
