/*
 * Presents the admin interface of a Pulsar broker as a registry with two levels: namespaces, then
 * topics. Paths have the form "namespace/topic" below one tenant. Requests pass through a wrapper
 * that follows redirects between brokers. Applying a schema first makes sure that namespace and
 * topic exist, and then posts it.
 */
import { listRows, recordOrEmpty, textOf } from '../../model/objects.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import type { SendRequest } from '../databases/serverRequests.ts';
import { createRegistryRequests, encodePath, getStatus, toList } from './registryRequests.ts';
import { toFolder, type Registry, type StoreContext } from './store.ts';

/** Namespaces become folders, and topics with a schema become subjects. */
export const openPulsar = ({ connection, send }: StoreContext): Registry => {
  const { path, secretAccessKey: token } = connection;
  const tenant = encodeURIComponent(connection.tenant || 'public');
  const ask = createRegistryRequests({ path, send: toOwner(send), getAuthorization: () => token && `Bearer ${token}` });
  const get = async (below: string) => (await ask(`admin/v2/${below}`)).json;
  const listNames = async (below: string) =>
    toList(await get(below)).map((name) => name.slice(name.lastIndexOf('/') + 1));

  // The partitions of a topic share its schema, so "orders-partition-0" and "orders-partition-1"
  // both become "orders". Callers must expect such duplicates.
  const listTopics = async (domain: string, namespace: string) =>
    (await listNames(`${domain}/${tenant}/${namespace}`)).map((name) => name.replace(/-partition-\d+$/, ''));
  const getOfTopic = (topic: string, more: string) => get(`schemas/${tenant}/${encodePath(topic)}/${more}`);
  // True only if this call created it; false if the server answers 409 because it exists.
  const isCreated = (below: string) => succeeds(ask(`admin/v2/${below}`, { method: 'PUT' }), 409);

  return {
    list: async ({ folder }) => {
      if (!folder) return { entries: (await listNames(`namespaces/${tenant}`)).map((name) => toFolder(`${name}/`)) };

      // Removes the slash that the listing of namespaces has added to each folder.
      const namespace = encodeURIComponent(folder.slice(0, -1));
      const lists = await Promise.all(['persistent', 'non-persistent'].map((each) => listTopics(each, namespace)));
      const topics = [...new Set(lists.flat())].filter((name) => !name.startsWith('__'));
      // One request for each topic. A 404 only means that it has no schema, but another failure
      // ends the listing. The results are matched to the topics by position below.
      const hasSchema = await mapAtOnce(topics, (name) => succeeds(getOfTopic(folder + name, 'schema'), 404));
      const names = topics.filter((_, place) => hasSchema[place]);
      return { entries: names.map((name) => ({ kind: 'subject', path: folder + name, name })) };
    },
    listVersions: async (topic) =>
      listRows(recordOrEmpty(await getOfTopic(topic, 'schemas'))['getSchemaResponses']).map(({ version }) =>
        Number(version),
      ),
    getSchema: async (topic, version) => {
      const { type, data } = recordOrEmpty(
        await getOfTopic(topic, version ? `schema/${encodePath(version)}` : 'schema'),
      );
      const text = textOf(data) ?? '';
      // Pulsar's own clients describe JSON and Protobuf messages as Avro.
      return { type: isAvroRecord(text) ? 'AVRO' : String(type), text };
    },
    applySchema: async ({ queryPath, body: { type, data } }) => {
      // The parts stay encoded as they were in the script, and go into the addresses unchanged.
      // They are decoded only for comparison with listed names.
      const [given, namespace = '', topic = ''] = queryPath.split('/');
      const domain = given === 'persistent' ? given : 'non-persistent';
      const hasNamespace = (await listNames(`namespaces/${tenant}`)).includes(decodeURIComponent(namespace));
      // A namespace can exist without being listed. The 409 then makes this false, and its topics
      // are checked as usual. In a namespace just created there are none to look up.
      const isNew = !hasNamespace && (await isCreated(`namespaces/${tenant}/${namespace}`));
      if (isNew || !(await listTopics(domain, namespace)).includes(decodeURIComponent(topic)))
        await isCreated(`${domain}/${tenant}/${namespace}/${topic}`);

      const { json } = await ask(`admin/v2/schemas/${tenant}/${namespace}/${topic}/schema`, {
        method: 'POST',
        body: JSON.stringify({ type, properties: {}, schema: textOf(data) ?? JSON.stringify(data) }),
      });
      // The number is nested: {"version": {"version": 0}} gives "Version 0". The operator ?? keeps
      // the zero.
      return `Version ${recordOrEmpty(recordOrEmpty(json)['version'])['version'] ?? ''}`.trim();
    },
  };
};

/** Returns false if the server refuses with this status. Other errors are thrown. */
const succeeds = (answer: Promise<unknown>, refusal: number): Promise<boolean> =>
  answer.then(
    () => true,
    (error: unknown) => (getStatus(error) === refusal ? false : Promise.reject(error)),
  );

/**
 * A JSON schema may describe a property with the same words, so a text that mentions "$schema"
 * doesn't count as Avro.
 */
const isAvroRecord = (text: string): boolean => /"type"\s*:\s*"record"/.test(text) && !text.includes('"$schema"');

/** A broker redirects a request to the one that owns its topic. The token is never sent on from https to http. */
const toOwner =
  (send: SendRequest, hopsLeft = 3): SendRequest =>
  async (address, request) => {
    // A relative location such as "/owner" is resolved against the current address. Method and
    // body are repeated, as 307 demands. At most three redirects are followed; after that, or if
    // the scheme differs in either direction or the location can't be parsed, the caller gets the
    // 307 itself.
    const answer = await send(address, request);
    const next = answer.statusCode === 307 ? URL.parse(String(answer.headers['location']), address) : undefined;
    const isFollowed = next && hopsLeft > 0 && address.startsWith(next.protocol);
    return isFollowed ? toOwner(send, hopsLeft - 1)(next.href, request) : answer;
  };
