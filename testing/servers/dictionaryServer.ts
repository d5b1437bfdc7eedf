import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { listRows, recordOrEmpty } from '../../model/objects.ts';
import { listen } from './listen.ts';

type Row = Record<string, unknown>;

interface Asked {
  readonly body: string;
  readonly query: URLSearchParams;
  /** The last part of the path. */
  readonly id: string;
  readonly response: ServerResponse;
}

interface ComplexRelation extends Row {
  readonly type: Row;
  readonly legs: readonly { readonly role: unknown; readonly asset: { readonly id: string } }[];
}

export interface DictionaryOptions {
  readonly password?: string;
  /** Whether it has the feature that mapping specifications need. */
  readonly hasStewardship?: boolean;
  /** Whether it refuses to import these records. */
  readonly isFull?: (records: string) => boolean;
  /** More routes, or what happens in place of the usual: "POST import/json-job". Outside of "/rest/" all are let in. */
  readonly instead?: Readonly<Record<string, (asked: Asked) => unknown>>;
}

/** A data dictionary at the wire, with one community and two domains. Whatever its table doesn't have gets 501. */
export const startDictionary = async ({
  password = 'right',
  hasStewardship = false,
  isFull = () => false,
  instead = {},
}: DictionaryOptions = {}) => {
  const toTypes = (names: readonly string[]): Row[] => names.map((name) => ({ id: `type ${name}`, name }));
  const brought = ['Schema', 'Table', 'Database View', 'Column', 'Foreign Key'];
  const types: Record<string, Row[]> = {
    communities: [{ id: 'shops', name: 'Shops' }],
    domains: ['Shop', 'Concepts'].map((name) => ({ id: name.toLowerCase(), name, community: { id: 'shops' } })),
    domainTypes: toTypes(hasStewardship ? ['Mapping Domain'] : []),
    assetTypes: toTypes([...brought, ...(hasStewardship ? ['Mapping Specification'] : [])]),
    attributeTypes: [{ id: 'type Description', name: 'Description', kind: 'STRING' }],
    relationTypes: [],
    complexRelationTypes: [],
    assignments: [],
  };
  const assets = new Map<string, Row & { readonly attributes: Row }>();
  /** None is ever deleted. */
  const assetIds = new Set<unknown>();
  const relations = new Map<string, Row>();
  const complexRelations = new Map<string, ComplexRelation>();
  const files = new Map<string, readonly Row[]>();
  const jobs = new Map<string, Row>();
  const lines: string[] = [];
  let count = 0;

  const findType = (list: string, key: string, value: unknown): Row => {
    const found = types[list]?.find((each) => each[key] === value);
    if (!found) throw new Error(`${list} has no ${String(value)}`);
    return found;
  };
  const page = (rows: readonly Row[], { query }: Asked): Row => {
    const start = Number(query.get('cursor') || 0);
    const end = start + 3;
    return { results: rows.slice(start, end), ...(end < rows.length && { nextCursor: String(end) }) };
  };
  const startJob = (message: unknown = ''): Row => {
    const job = { id: `job${++count}`, state: 'COMPLETED', progressPercentage: 100, result: 'SUCCESS', message };
    jobs.set(job.id, job);
    return job;
  };
  const create = (list: string, row: Row): Row => {
    const created: Row = { ...row, id: `${list}${++count}` };
    if (list === 'relationTypes')
      for (const end of ['source', 'target']) created[`${end}Type`] = findType('assetTypes', 'id', row[`${end}TypeId`]);
    if (list === 'domains') {
      findType('domainTypes', 'id', row['typeId']);
      created['community'] = findType('communities', 'id', row['communityId']);
    }
    if (list === 'complexRelationTypes')
      created['legTypes'] = listRows(row['legTypes']).map((leg) => ({ ...leg, id: `leg${++count}` }));
    types[list]?.push(created);
    return created;
  };
  const findAsset = (identifier: unknown): string => {
    const { id, name, domain } = recordOrEmpty(identifier);
    if (assetIds.has(id)) return String(id);
    const key = `${String(recordOrEmpty(domain)['id'])}/${String(name)}`;
    const asset = assets.get(key);
    if (!asset) throw new Error(`No asset ${key}`);
    return String(asset['id']);
  };
  /** One that the record knows by its id gets another name, or other attributes. */
  const changeAsset = (id: unknown, { name, attributes }: Row): void => {
    const [key, asset] = [...assets].find(([, each]) => each['id'] === id) ?? [];
    if (!key || !asset) throw new Error(`No asset ${String(id)}`);
    const changed = name ? key.replace(/\/.*/, `/${String(name)}`) : key;
    if (changed !== key && assets.has(changed)) throw new Error(`${changed} is there already`);
    assets.delete(key);
    const whole = { ...asset, ...(name ? { fullName: name } : {}) };
    assets.set(changed, { ...whole, attributes: { ...asset.attributes, ...recordOrEmpty(attributes) } });
  };
  const importAsset = ({ identifier, displayName, type, attributes, relations: given }: Row): void => {
    const { name, domain } = recordOrEmpty(identifier);
    const key = `${String(recordOrEmpty(domain)['id'])}/${String(name)}`;
    const before = assets.get(key);
    const id = before?.['id'] ?? (assetIds.has(`id of ${key}`) ? `id${++count} of ${key}` : `id of ${key}`);
    assetIds.add(id);
    findType('assetTypes', 'name', recordOrEmpty(type)['name']);
    for (const attribute of Object.keys(recordOrEmpty(attributes))) findType('attributeTypes', 'name', attribute);
    assets.set(key, {
      id,
      fullName: name,
      displayName,
      type,
      attributes: { ...before?.attributes, ...recordOrEmpty(attributes) },
    });
    for (const [place, others] of Object.entries(recordOrEmpty(given))) {
      const [typeId, end] = place.split(':');
      findType('relationTypes', 'id', typeId);
      const own = end === 'SOURCE' ? 'target' : 'source';
      for (const [known, relation] of relations)
        if (relation['typeId'] === typeId && relation[own] === id) relations.delete(known);
      for (const other of listRows(others)) {
        const relation = { typeId, [own]: id, [own === 'source' ? 'target' : 'source']: findAsset(other) };
        relations.set(JSON.stringify(relation), relation);
      }
    }
  };
  const importRecord = (record: Row): void => {
    const { id } = recordOrEmpty(record['identifier']);
    if (record['resourceType'] === 'Asset') return id ? changeAsset(id, record) : importAsset(record);
    const type = findType('complexRelationTypes', 'name', recordOrEmpty(record['complexRelationType'])['name']);
    const legs = Object.entries(recordOrEmpty(record['relations'])).map(([place, named]) => {
      const leg = listRows(type['legTypes']).find(({ id }) => `${String(id)}:TARGET` === place);
      if (!leg) throw new Error(`No leg ${place}`);
      return { role: leg['role'], asset: { id: findAsset(listRows(named)[0]) } };
    });
    const key = JSON.stringify(record['identifier']);
    complexRelations.set(key, { id: key, type, legs, attributes: record['attributes'] });
  };
  const withAttributes = (row: Row): Row => ({
    ...row,
    attributes: Object.entries(recordOrEmpty(row['attributes'])).flatMap(([name, values]) =>
      listRows(values).map(({ value }) => ({ type: { name }, value })),
    ),
  });
  /** Of one domain, or of one model. */
  const listAssets = (wanted: string) =>
    [...assets]
      .map(([key, asset]) => ({ ...withAttributes(asset), domain: { id: key.slice(0, key.indexOf('/')) } }) as Row)
      .filter(
        ({ domain, attributes }) =>
          recordOrEmpty(domain)['id'] === wanted ||
          listRows(attributes).some(
            ({ type, value }) => recordOrEmpty(type)['name'] === 'QZV Model' && value === wanted,
          ),
      );
  const exports: Readonly<Record<string, (wanted: string) => readonly Row[]>> = {
    assets: listAssets,
    relations: (domain) => {
      const inside = new Set(listAssets(domain).map(({ id }) => id));
      return [...relations.values()]
        .filter(({ source }) => inside.has(source))
        .map(({ typeId, source, target }) => ({
          type: { id: typeId },
          source: { id: source },
          target: { id: target },
        }));
    },
    complexRelations: (domain) => {
      const inside = new Set(listAssets(domain).map(({ id }) => id));
      return [...complexRelations.values()]
        .filter(({ legs }) => listRows(legs).some(({ asset }) => inside.has(recordOrEmpty(asset)['id'])))
        .map(withAttributes);
    },
  };

  const table: Readonly<Record<string, (asked: Asked) => unknown>> = {
    'POST auth/sessions': ({ body, response }) => {
      if (JSON.parse(body).password !== password) return refuse(response, 401, 'Wrong user name or password');
      response.setHeader('set-cookie', 'session=open; Path=/');
      return { csrfToken: 'token' };
    },
    'DELETE auth/sessions/current': () => ({}),
    'POST outputModule/export/json-job': ({ body }) => {
      const { query } = JSON.parse(body);
      const [, kind = ''] = /query { (\w+)/.exec(query) ?? [];
      const [, wanted = ''] = /(?:id|stringValue): { eq: "([^"]*)"/.exec(query) ?? [];
      const fileId = `file${++count}`;
      files.set(fileId, exports[kind]?.(wanted) ?? []);
      return startJob(JSON.stringify({ fileId }));
    },
    'POST import/json-job': ({ body }) => {
      const [, records = ''] = /application\/json\r\n\r\n(.*)\r\n--/s.exec(body) ?? [];
      if (isFull(records)) throw new Error('The disk is full');
      for (const record of JSON.parse(records)) importRecord(record);
      return startJob();
    },
    'GET jobs/': ({ id }) => jobs.get(id),
    'GET files/': ({ id }) => ({ aaData: files.get(id) }),
    'DELETE complexRelations/': ({ id }) => ({ deleted: complexRelations.delete(decodeURIComponent(id)) }),
    'DELETE files/': ({ id }) => ({ deleted: files.delete(id) }),
    ...Object.fromEntries(
      Object.keys(types).flatMap((list) => [
        [`GET ${list}`, (asked: Asked) => page(types[list] ?? [], asked)],
        [`POST ${list}`, ({ body }: Asked) => create(list, JSON.parse(body))],
      ]),
    ),
    ...instead,
  };

  const answer = async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { pathname, searchParams: query } = new URL(request.url ?? '', 'http://localhost');
    const line = `${request.method} ${pathname.replace('/rest/2.0/', '')}`;
    lines.push(line);
    const [whole, id = ''] = [line, line.split('/').at(-1)];
    const route = table[whole] ?? table[whole.slice(0, -id.length)];
    const body = await text(request);
    const { authorization, cookie, 'x-csrf-token': token } = request.headers;
    const isIn =
      line === 'POST auth/sessions' ||
      !pathname.startsWith('/rest/') ||
      authorization === 'Bearer MARKED granted' ||
      (token === 'token' && cookie === 'session=open');
    if (!isIn) return void refuse(response, 401, 'Not logged in');
    if (!route) return void refuse(response, 501, `Not in the table: ${line}`);
    try {
      const answered = route({ body, query, id, response });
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
  };
};

const refuse = (response: ServerResponse, status: number, message: string): undefined => {
  response.writeHead(status).end(JSON.stringify({ message }));
  return undefined;
};
