/*
 * Reads and extends a schema registry through its REST paths. The address is checked first, so a
 * wrong host fails before a request is sent, and then one authorization value serves all requests.
 * Reading a schema follows its references recursively and returns them as a flat list beside the
 * schema's own text. Applying posts the body as given and turns known refusals into sentences.
 */
import { listRows, recordOrEmpty, textOf } from '../../model/objects.ts';
import { createRegistryRequests, getStatus, noRegistry, toBaseAddress, toList } from './registryRequests.ts';
import type { RegisteredSchema, Registry, StoreContext } from './store.ts';

export const openConfluent = ({ connection, send }: StoreContext): Registry => {
  const { path = '', accessKeyId, secretAccessKey = '' } = connection;
  if (!isSchemaRegistryApiPath(path))
    throw new Error(
      'Confluent Schema registry not found. Please make sure that you use the correct credentials for a Schema registry.',
    );
  // A key leads to Basic, a secret alone to Bearer. With neither, the value is an empty string.
  const login = Buffer.from(`${accessKeyId}:${secretAccessKey}`).toString('base64');
  const authorization = accessKeyId ? `Basic ${login}` : secretAccessKey && `Bearer ${secretAccessKey}`;
  const request = createRegistryRequests({ path, send, getAuthorization: () => authorization });
  // The version goes into the path as it is, so callers must encode it. Without one, the answer is
  // the list of versions instead of a single schema.
  const getVersions = async (subject: string, version = '') =>
    (await request(`subjects/${encodeURIComponent(subject)}/versions${version && `/${version}`}`)).json;

  const getSchema = async (
    subject: string,
    version = 'latest',
    seen = new Set<string>(),
  ): Promise<RegisteredSchema> => {
    const {
      schema,
      schemaType,
      references: named,
    } = recordOrEmpty(await getVersions(subject, encodeURIComponent(version)));
    // Dependencies come before the schemas that use them: if A refers to B and B to C, the list
    // for A is C, B. An Avro reader needs this order, since a name must be defined before its use.
    const references = [];
    for (const { name, subject: other, version: wanted } of listRows(named)) {
      // The set is shared by the whole recursion and gets a name before that schema is fetched.
      // This ends cycles, and keeps a schema that is referred to twice from being listed twice.
      if (seen.has(String(name))) continue;
      const { text, references: below = [] } = await getSchema(String(other), String(wanted), seen.add(String(name)));
      references.push(...below, { name: String(name), text });
    }
    // The registry leaves out the type of Avro schemas.
    return { type: textOf(schemaType) ?? 'AVRO', text: textOf(schema) ?? '', references };
  };

  return {
    list: async () => ({
      entries: toList((await request('subjects')).json).map((name) => ({ kind: 'subject', path: name, name })),
    }),
    listVersions: async (subject) => toList(await getVersions(subject)).map(Number),
    getSchema,
    applySchema: async ({ queryPath, body }) => {
      const headers = { 'content-type': 'application/vnd.schemaregistry.v1+json' };
      // As explain always throws, the lines below run only after a successful answer.
      const { json } = await request(queryPath, { method: 'POST', headers, body: JSON.stringify(body) }).catch(explain);
      const { id } = recordOrEmpty(json);
      if (id === undefined) throw new Error(noRegistry);
      return `ID ${id}`;
    },
  };
};

/** The address of a cluster in Confluent Cloud is easily mistaken for that of its registry. */
const isSchemaRegistryApiPath = (path: string): boolean => {
  const { hostname } = new URL(toBaseAddress(path));
  // Thus pkc-1.eu.aws.confluent.cloud is refused, while a host in that domain starting with psrc-
  // or lsrc- passes, as does a host elsewhere, such as localhost.
  return !/(^|\.)confluent\.cloud$/.test(hostname) || /^[pl]src-/.test(hostname);
};

const refusals: ReadonlyMap<unknown, string> = new Map([
  [422, 'Schema being registered is not valid.'],
  [
    409,
    'Schema being registered is incompatible with an earlier schema for the same topic and for the compatibility requirements.',
  ],
  [500, 'Internal Server Error occurred while applying the schema.'],
]);

/**
 * Only the listed statuses get a new message, with the server's reason on a second line if there
 * is one. Other errors are passed on unchanged, and keep their status.
 */
const explain = (error: Error & { readonly reason?: string }): never => {
  const refusal = refusals.get(getStatus(error));
  throw refusal ? new Error([refusal, error.reason].filter(Boolean).join('\n')) : error;
};
