/*
 * Serves a data dictionary over HTTP from maps in memory. Each request is reduced to a line such
 * as "GET jobs/job3", which is recorded, matched to a route and answered as JSON after a login
 * check. Imports change the assets and relations, exports store a view of them as a file, and both
 * leave a job that the client asks for afterwards. Errors thrown in a route become refusals, but a
 * failed import becomes a failed job and restores the stores. The returned maps are the live ones,
 * so tests can inspect and change them.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { listRows, recordOrEmpty } from '../../model/objects.ts';
import { creatable, createTypes } from './dictionaryTypes.ts';
import { checkMembers, type ShownAsset, showView } from './dictionaryViews.ts';
import { listen } from './listen.ts';

type Row = Record<string, unknown>;

interface Asked {
  readonly body: string;
  readonly query: URLSearchParams;
  /** The last part of the path. */
  readonly id: string;
  /**
   * For routes that set headers, or end the response themselves and return undefined.
   */
  readonly response: ServerResponse;
}

interface ComplexRelation extends Row {
  readonly type: Row;
  readonly legs: readonly { readonly role: unknown; readonly assetReference: { readonly id: string } }[];
}

export interface DictionaryOptions {
  readonly password?: string;
  /** Whether it has the feature that mapping specifications need. */
  readonly hasStewardship?: boolean;
  /** Whether it behaves like an older server: without cursors, and with other names for some things. */
  readonly isOld?: boolean;
  /** Whether it refuses to import these records. */
  readonly isFull?: (records: string) => boolean;
  /** Additional routes, or replacements: "POST import/json-job". Outside of "/rest/", they need no login. */
  readonly instead?: Readonly<Record<string, (asked: Asked) => unknown>>;
}

/**
 * Imitates the server of a data dictionary, with one community and two domains. It follows the vendor's documentation,
 * and refuses unknown routes, parameters and members.
 */
export const startDictionary = async ({
  password = 'right',
  hasStewardship = false,
  isOld = false,
  isFull = () => false,
  instead = {},
}: DictionaryOptions = {}) => {
  const model = createTypes({ hasStewardship, isOld });
  const { types, findType } = model;
  // The keys are the domain's id, a slash and the name, such as "d1/Customer". Code below cuts
  // them at the first slash, so a domain's id must not contain one.
  const assets = new Map<string, Row & { readonly attributes: Row }>();
  /** The ids of all assets that have ever existed. */
  const assetIds = new Set<unknown>();
  const relations = new Map<string, Row>();
  const complexRelations = new Map<string, ComplexRelation>();
  const files = new Map<string, Row>();
  const jobs = new Map<string, Row>();
  const importErrors = new Map<string, string>();
  const lines: string[] = [];
  let count = 0;

  // Returns three rows at a time, so that even small tests need several pages. Seven rows with an
  // empty cursor give the next cursors "3" and "6", and the last page has none. Without a cursor
  // parameter, or on an old server, the offset counts and the total is told. Parameters that the
  // route doesn't know are errors.
  const page = (rows: readonly Row[], query: URLSearchParams, known: readonly string[] = []): Row => {
    const unknown = [...query.keys()].find((key) => !['offset', 'limit', 'cursor', ...known].includes(key));
    if (unknown) throw new Error(`Unknown parameter ${unknown}`);
    const limit = 3;
    const cursor = isOld ? null : query.get('cursor');
    const start = Number(cursor || query.get('offset') || 0);
    const results = rows.slice(start, start + limit);
    if (cursor === null) return { total: rows.length, offset: start, limit, results };
    const next = start + limit < rows.length ? { nextCursor: String(start + limit) } : {};
    return { total: -1, offset: -1, limit, results, ...next };
  };
  const list = (name: string, query: URLSearchParams): Row => {
    const hidden = query.get('excludeMeta') !== 'false';
    // A missing parameter is replaced by the row's own value, so its comparison holds for all
    // rows.
    const rows = (types[name] ?? []).filter(
      (row) =>
        !(hidden && hiding.includes(name) && row['system']) &&
        (query.get('name') ?? row['name']) === row['name'] &&
        (query.get('communityId') ?? getId(row['community'])) === getId(row['community']),
    );
    // `nameMatchMode`, and `typeId` for domains, are accepted but don't filter.
    const known = ['name', 'nameMatchMode', ...(hiding.includes(name) ? ['excludeMeta'] : [])];
    return page(rows, query, name === 'domains' ? [...known, 'communityId', 'typeId'] : known);
  };
  // Stores the job in its final state but returns it as waiting, so the client has to ask for it
  // again to learn the result.
  const startJob = (more: Row): Row => {
    const id = `job${++count}`;
    jobs.set(id, { id, state: 'COMPLETED', progressPercentage: 100, result: 'SUCCESS', ...more });
    return { id, state: 'WAITING', progressPercentage: 0, result: 'NOT_SET' };
  };
  // Accepts an id, or a name with its domain. Assets created by earlier records of the same import
  // are found too, so the order of the records matters.
  const findAsset = (identifier: unknown): string => {
    const { id, name, domain } = recordOrEmpty(identifier);
    if (assetIds.has(id)) return String(id);
    const key = `${getId(domain)}/${String(name)}`;
    const asset = assets.get(key);
    if (!asset) throw new Error(`No asset ${key}`);
    return String(asset['id']);
  };
  // The result of the check isn't used, so it can refuse an attribute only by throwing.
  const checkAttributes = (type: unknown, attributes: unknown): void => {
    for (const name of Object.keys(recordOrEmpty(attributes)))
      model.checkAssigned(getId(type), findType('attributeTypes', 'name', name)['id']);
  };
  /** Changes the name or the attributes of an asset that the record names by its id. */
  const changeAsset = (id: unknown, { name, attributes }: Row): void => {
    const [key, asset] = [...assets].find(([, each]) => each['id'] === id) ?? [];
    if (!key || !asset) throw new Error(`No asset ${String(id)}`);
    // Renaming changes the part of the key after the slash: "d1/Old" becomes "d1/New". The id
    // stays, so relations still point to the asset. All checks come before the deletion.
    const changed = name ? key.replace(/\/.*/, `/${String(name)}`) : key;
    if (changed !== key && assets.has(changed)) throw new Error(`${changed} is there already`);
    checkAttributes(asset['type'], attributes);
    assets.delete(key);
    const whole = { ...asset, ...(name ? { fullName: name } : {}) };
    assets.set(changed, { ...whole, attributes: { ...asset.attributes, ...recordOrEmpty(attributes) } });
  };
  const importAsset = ({ identifier, displayName, type: given, attributes, relations: related }: Row): void => {
    checkMembers(recordOrEmpty(identifier), [], ['name', 'domain']);
    const { name, domain } = recordOrEmpty(identifier);
    const key = `${getId(domain)}/${String(name)}`;
    const before = assets.get(key);
    // An existing asset keeps its id. A new one gets "id of d1/Customer", unless that was used
    // before, for example by an asset that was since renamed. Then the counter makes a different
    // one, such as "id7 of d1/Customer", so no two assets share an id.
    const id = before?.['id'] ?? (assetIds.has(`id of ${key}`) ? `id${++count} of ${key}` : `id of ${key}`);
    assetIds.add(id);
    const type = findType('assetTypes', 'name', recordOrEmpty(given)['name']);
    model.checkPlace(type['id'], getId(domain));
    checkAttributes(type, attributes);
    // Attributes that the record doesn't name keep their values, and named ones are replaced as a
    // whole.
    const all = { ...before?.attributes, ...recordOrEmpty(attributes) };
    assets.set(key, { id, fullName: name, displayName, type, attributes: all });
    for (const [place, others] of Object.entries(recordOrEmpty(related))) {
      // The end says on which side the other assets are. For "r1:TARGET", the imported asset is
      // the source and each listed one a target.
      const [typeId, end] = place.split(':');
      if (end !== 'SOURCE' && end !== 'TARGET') throw new Error(`No relation ${place}`);
      findType('relationTypes', 'id', typeId);
      model.checkAssigned(type['id'], typeId, `TO_${end}`);
      const own = end === 'SOURCE' ? 'target' : 'source';
      // The given list replaces the asset's relations of this type and direction, so an empty list
      // removes them. Types that the record doesn't mention are untouched.
      for (const [known, relation] of relations)
        if (relation['typeId'] === typeId && relation[own] === id) relations.delete(known);
      for (const other of listRows(others)) {
        const relation = { typeId, [own]: id, [own === 'source' ? 'target' : 'source']: findAsset(other) };
        relations.set(JSON.stringify(relation), relation);
      }
    }
  };
  const importRecord = (record: Row): void => {
    // An asset with an id in its identifier must exist and is changed. Otherwise it is found by
    // domain and name, and created if it is missing.
    const { id } = recordOrEmpty(record['identifier']);
    if (record['resourceType'] === 'Asset') {
      checkMembers(record, ['displayName', 'name', 'type', 'attributes', 'relations', 'status'], recordMembers);
      return id ? changeAsset(id, record) : importAsset(record);
    }
    checkMembers(record, ['attributes', 'relations', 'complexRelationType'], recordMembers);
    const type = findType('complexRelationTypes', 'name', recordOrEmpty(record['complexRelationType'])['name']);
    // Each key starts with the id of a relation type, which selects the leg and its role. A leg
    // holds one asset, so only the first one named is taken.
    const legs = Object.entries(recordOrEmpty(record['relations'])).map(([place, named]) => {
      const leg = listRows(type['legTypes']).find(({ relationTypeId }) => place.split(':')[0] === relationTypeId);
      if (!leg) throw new Error(`No leg ${place}`);
      return { role: leg['role'], assetReference: { id: findAsset(listRows(named)[0]) } };
    });
    const attributes = Object.entries(recordOrEmpty(record['attributes'])).flatMap(([name, values]) =>
      listRows(values).map(({ value }) => ({ type: { name }, value })),
    );
    // The identifier as JSON is both key and id, so importing the same one again replaces the
    // relation.
    const key = JSON.stringify(record['identifier']);
    complexRelations.set(key, { id: key, type, legs, attributes });
  };
  /** Imports all records, or none after an error. */
  const importAll = (records: string): Row => {
    const stores: readonly Map<string, unknown>[] = [assets, relations, complexRelations];
    // Copies the entries before the first change. This is enough for a rollback, since an import
    // puts new objects into the maps and doesn't alter the stored ones.
    const before = stores.map((store) => [...store]);
    try {
      if (isFull(records)) throw new Error('The disk is full');
      for (const record of JSON.parse(records)) importRecord(record);
      return startJob({});
    } catch (error) {
      // The maps are refilled, not replaced, because the routes and the test hold on to them. Used
      // ids and the counter aren't reset, so an id from a failed import isn't given to another
      // asset.
      for (const [index, store] of stores.entries()) {
        store.clear();
        for (const [key, value] of before[index]!) store.set(key, value);
      }
      const failed = { state: 'ERROR', progressPercentage: 40, result: 'FAILURE', message: 'Import failed.' };
      const job = startJob(failed);
      // The job itself just says that the import failed. The reason is kept apart, for the route
      // that lists a job's errors.
      importErrors.set(String(job['id']), (error as Error).message);
      return job;
    }
  };
  const showAssets = (): readonly ShownAsset[] =>
    [...assets].map(([key, { id, fullName, displayName, type, attributes }]) => ({
      id: String(id),
      fullName,
      displayName,
      type: recordOrEmpty(type),
      domain: key.slice(0, key.indexOf('/')),
      attributes: Object.entries(attributes).flatMap(([name, given]) => {
        const attributeType = findType('attributeTypes', 'name', name);
        const values = listRows(given).map(({ value }) => value);
        // The values of a multi-value list form one attribute: "a" and "b" give a single value
        // ["a", "b"]. For other kinds, they become two attributes, each with its own index in the
        // id.
        const all = attributeType['kind'] === 'MULTI_VALUE_LIST' && values.length > 0 ? [values] : values;
        return all.map((value, index) => ({
          id: `${name} ${index} of ${String(id)}`,
          type: attributeType,
          value: attributeType['kind'] === 'BOOLEAN' ? value === 'true' : value,
        }));
      }),
    }));

  const table: Readonly<Record<string, (asked: Asked) => unknown>> = {
    'POST auth/sessions': ({ body, response }) => {
      if (JSON.parse(body).password !== password) return refuse(response, 401, 'Wrong user name or password');
      response.setHeader('set-cookie', 'JSESSIONID=open; Path=/; HttpOnly');
      // An old server doesn't send the token here, so the client has to get it from the current
      // session.
      return isOld ? {} : { csrfToken: 'token' };
    },
    'GET auth/sessions/current': () => ({ csrfToken: 'token', user: { userName: 'ann' } }),
    'DELETE auth/sessions/current': ({ response }) => void response.writeHead(204).end(),
    'POST outputModule/export/json-job': ({ body }) => {
      const id = `file${++count}`;
      // The view is made now, so later imports don't change the file.
      files.set(id, showView(JSON.parse(body), { assets: showAssets(), relations: [...relations.values()], isOld }));
      // The file's id is in the job's message, as an object on an old server and as JSON text
      // otherwise.
      return startJob({ message: isOld ? { id } : JSON.stringify({ fileId: id }) });
    },
    'POST import/json-job': ({ body }) => {
      // Collects the names of the form's fields as an object, so that the check for records also
      // works for these options.
      const names = [...body.matchAll(/form-data; name="(\w+)"/g)].map(([, name]) => [name, name]);
      checkMembers(Object.fromEntries(names), importOptions, ['file', 'fileName']);
      // Takes the text between the header of the JSON part and the last boundary. If there is
      // none, the empty text can't be parsed, and the import ends as a failed job.
      return importAll(/application\/json\r\n\r\n(.*)\r\n--/s.exec(body)?.[1] ?? '');
    },
    'GET jobs/': ({ id }) => jobs.get(id),
    'GET files/': ({ id }) => files.get(id),
    'DELETE files/': ({ id }) => ({ deleted: files.delete(id) }),
    'GET complexRelations': ({ query }) => {
      // Filters by type alone; `assetId` is accepted without effect.
      const ofType = [...complexRelations.values()].filter(({ type }) => type['id'] === query.get('typeId'));
      return page(ofType, query, ['typeId', 'assetId']);
    },
    'DELETE complexRelations/': ({ id }) => ({ deleted: complexRelations.delete(decodeURIComponent(id)) }),
    'GET assignments/assetType/': ({ id }) => model.listAssignments(decodeURIComponent(id)),
    'PATCH assignments/': ({ id, body }) => model.changeAssignment(decodeURIComponent(id), JSON.parse(body)),
    'POST assignments': ({ body }) => model.createAssignment(JSON.parse(body)),
    ...Object.fromEntries(Object.keys(types).map((name) => [`GET ${name}`, ({ query }: Asked) => list(name, query)])),
    ...Object.fromEntries(
      creatable.map((name) => [`POST ${name}`, ({ body }: Asked) => model.create(name, JSON.parse(body))]),
    ),
    ...instead,
  };

  /** Finds routes with an id in the middle of their path. */
  const findNested = (line: string) => {
    // These paths have their id before the last part, where cutting off the end of the line
    // wouldn't lead to a route.
    const [, domainId] = /^GET assignments\/domain\/(.*)\/assetTypes$/.exec(line) ?? [];
    if (domainId) return () => model.listTypesOf(domainId);
    const [, jobId] = /^GET import\/results\/(.*)\/errors$/.exec(line) ?? [];
    return jobId
      ? () => ({ results: [{ errorType: 'VALIDATION', errorMessage: importErrors.get(jobId) }] })
      : undefined;
  };

  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { pathname, searchParams: query } = new URL(request.url ?? '', 'http://localhost');
    const line = `${request.method} ${pathname.replace('/rest/2.0/', '')}`;
    lines.push(line);
    const [whole, id = ''] = [line, line.split('/').at(-1)];
    // Replacements come first, so a test can also override a nested route by its full line. Then
    // the whole line is tried, and at last the line without its id: "GET jobs/job3" finds "GET
    // jobs/" with the id "job3".
    const route = instead[whole] ?? findNested(line) ?? table[whole] ?? table[whole.slice(0, -id.length)];
    const body = await text(request);
    const { authorization, cookie, 'x-csrf-token': token } = request.headers;
    // The cookie alone is enough just for reading the current session, since that is where a
    // client gets its token. Other requests in the session need both.
    const isIn =
      line === 'POST auth/sessions' ||
      !pathname.startsWith('/rest/') ||
      authorization === 'Bearer MARKED granted' ||
      (cookie === 'JSESSIONID=open' && (token === 'token' || line === 'GET auth/sessions/current'));
    // The login is checked before the route, so a client that isn't logged in gets 401 for unknown
    // paths as well.
    if (!isIn) return void refuse(response, 401, 'Not logged in');
    if (!route) return void refuse(response, 404, `No such resource: ${line}`);
    try {
      const answered = route({ body, query, id, response });
      // Nothing is written if the route has ended the response itself, as a refused login does.
      if (answered !== undefined && !response.writableEnded) response.end(JSON.stringify(answered));
    } catch (error) {
      refuse(response, 400, (error as Error).message);
    }
  };
  const server = await listen(createServer((request, response) => void answer(request, response)));
  return {
    ...server,
    origin: `http://127.0.0.1:${server.port}`,
    lines,
    assets,
    relations,
    complexRelations,
    files,
    types,
    assignments: model.assignments,
  };
};

/** These lists leave out the dictionary's own items unless they are requested. */
const hiding = ['communities', 'domains', 'assetTypes', 'domainTypes'];

const recordMembers = ['resourceType', 'identifier'];
const importOptions = ['fileId', 'sendNotification', 'continueOnError', 'simulation', 'relationsAction'];

/**
 * A missing id becomes the text "undefined", so two rows without one compare as equal. The filter
 * by community relies on this for lists whose rows have no community.
 */
const getId = (value: unknown): string => String(recordOrEmpty(value)['id']);

/**
 * Returns undefined so that a route can return the refusal directly, and no second answer is
 * written.
 */
const refuse = (response: ServerResponse, status: number, userMessage: string): undefined => {
  response.writeHead(status).end(JSON.stringify({ statusCode: status, titleMessage: 'Refused', userMessage }));
  return undefined;
};
