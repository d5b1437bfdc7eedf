/*
 * Shows an Azure schema registry as a tree of two levels, with groups on top and the schemas of a
 * group below. The paths that a listing hands out come back for versions and texts, where `locate`
 * turns them into request paths. These requests share one requester, which takes its authorization
 * from a token cache. The token itself is fetched through a second requester that has no
 * authorization, so the two can't wait for each other.
 */
import { capitalize } from '../../common/capitalize.ts';
import { signInMethods } from '../../config/connections/cloudConnections.ts';
import { recordOrEmpty, textOf } from '../../model/objects.ts';
import { createRegistryRequests, noRegistry, toList } from './registryRequests.ts';
import { toFolder, type Registry, type StoreContext } from './store.ts';

const apiVersion = 'api-version=2022-10';

/** Groups of schemas become folders. */
export const openAzureRegistry = (context: StoreContext): Registry => {
  const { connection, send } = context;
  const request = createRegistryRequests({ path: connection.path, send, getAuthorization: createTokenCache(context) });

  /** Only the query of the link to the next page is used, so that the token is never sent to another address. */
  const listAll = async (below: string, key: string): Promise<readonly string[]> => {
    const names: string[] = [];
    // The first turn asks with the API version alone. Later turns send the query of the link as it
    // came, so nothing is added to it.
    for (let query: string | undefined = apiVersion; query;) {
      const page = recordOrEmpty((await request(`$schemaGroups${below}?${query}`)).json);
      names.push(...toList(page['Value'] ?? page['value'] ?? page[key]));
      // A page without a link, or a link without a query, gives undefined here and ends the loop.
      const next = textOf(page['NextLink'] ?? page['nextLink'])?.split('?')[1];
      // A link that repeats the query just sent would make the loop run forever, so it counts as
      // the end.
      query = next === query ? undefined : next;
    }
    return names;
  };

  return {
    list: async ({ folder }) => {
      if (!folder) return { entries: (await listAll('', 'schemaGroups')).map((name) => toFolder(`${name}/`)) };
      // For the folder `orders/`, the slash is cut off before encoding, but kept in the path
      // `orders/invoice`, which `locate` splits again.
      const names = await listAll(`/${encodeURIComponent(folder.slice(0, -1))}/schemas`, 'schemas');
      return { entries: names.map((name) => ({ kind: 'subject', path: folder + name, name })) };
    },
    listVersions: async (path) => (await listAll(`${locate(path)}/versions`, 'schemaVersions')).map(Number),
    getSchema: async (path, wanted) => {
      const versions = `${locate(path)}/versions`;
      // Without a wanted version, the highest number is taken, at the cost of listing the versions
      // first.
      const version = wanted ?? Math.max(...(await listAll(versions, 'schemaVersions')).map(Number));
      const { text, headers } = await request(`$schemaGroups${versions}/${encodeURIComponent(version)}?${apiVersion}`);
      // The last filled group wins: `serialization=Avro` matches as [whole, Avro, undefined] and
      // gives AVRO, while a bare `protobuf` fills only the second group and gives PROTOBUF. No
      // match at all gives CUSTOM.
      const type = /serialization=(\w+)|(protobuf)/i.exec(String(headers['content-type']))?.findLast(Boolean);
      return { type: type?.toUpperCase() ?? 'CUSTOM', text };
    },
    applySchema: async ({ queryPath, body }, { azureSchemaType = 'avro' }) => {
      // Small letters first, so that `AVRO` and `avro` lead to the same two headers.
      const type = azureSchemaType.toLowerCase();
      const serialization = capitalize(type);
      const { headers } = await request(
        `$schemagroups/${queryPath}${queryPath.includes('?') ? '' : `?${apiVersion}`}`,
        {
          method: 'PUT',
          headers: { 'content-type': `application/json; serialization=${serialization}`, 'serialization-type': type },
          body: JSON.stringify(body),
        },
      );
      // An answer with neither header is taken for that of some other server, even though the
      // request itself went through.
      if (!headers['schema-version'] && !headers['schema-id']) throw new Error(noRegistry);
      return `Version ${headers['schema-version'] ?? ''}`.trim();
    },
  };
};

/**
 * Only the first slash separates the group. Later ones belong to the schema's name: `a/b/c`
 * becomes `/a/schemas/b%2Fc`.
 */
const locate = (path: string): string => {
  const [group = '', ...subject] = path.split('/');
  return `/${encodeURIComponent(group)}/schemas/${encodeURIComponent(subject.join('/'))}`;
};

/** Fetches a new token when the last one expires, since a person may take longer to choose. */
const createTokenCache = (context: StoreContext) => {
  // The promise is kept, not the token, so that requests made at the same time wait for one fetch.
  let kept: Promise<string> | undefined;
  let until = Infinity;
  return (): Promise<string> => {
    if (!kept || Date.now() > until) {
      // Until the answer arrives, the old time would still be in the past, and each further call
      // would start a fetch of its own.
      until = Infinity;
      kept = fetchToken(context).then(({ token, seconds }) => {
        // A token is given up a minute early: one for 3600 seconds serves for 3540, so it doesn't
        // expire on its way.
        until = Date.now() + (seconds - 60) * 1000;
        return `Bearer ${token}`;
      });
      // A failure isn't kept, since the next attempt may succeed.
      kept.catch(() => (kept = undefined));
    }
    // The caller still sees a failure, since the handler above only forgets the promise.
    return kept;
  };
};

const fetchToken = async ({ connection, send, signIn }: StoreContext) => {
  const { tenant, accessKeyId: client_id, secretAccessKey: client_secret = '', signInMethod } = connection;
  if (!tenant || !client_id) throw new Error('An Azure registry needs the ID of the tenant, and that of a client.');
  // Azure's own tools also use this variable for other clouds than the public one.
  const authority = process.env['AZURE_AUTHORITY_HOST'] ?? 'https://login.microsoftonline.com';
  const path = `${authority.replace(/\/$/, '')}/${encodeURIComponent(tenant)}/oauth2/v2.0`;
  const asking = { client_id, scope: 'https://eventhubs.azure.net/.default' };

  // Whatever the sign-in in the browser returns goes into the same form as the fixed grant of a
  // client with a secret, so one token request serves both.
  const grant =
    signInMethod === signInMethods.browser
      ? await signIn.authorize(`${path}/authorize?${new URLSearchParams(asking)}`)
      : { grant_type: 'client_credentials', client_secret };
  const { json } = await createRegistryRequests({ path, send })('token', {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: String(new URLSearchParams({ ...asking, ...grant })),
  });
  const { access_token: token, expires_in: seconds = 3600 } = recordOrEmpty(json);
  return { token: String(token), seconds: Number(seconds) };
};
