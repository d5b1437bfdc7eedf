import { getText } from '../../config/texts/getText.ts';
import {
  type RelationKind,
  relationTypes,
  type RelationType,
  assetTypes,
} from '../../formats/dataDictionary/operatingModel.ts';
import { readDomain } from '../../formats/dataDictionary/readDomain.ts';
import type { DatabaseService } from '../../formats/databases/service.ts';
import { recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { createServerRequests } from '../databases/serverRequests.ts';
import { type DictionaryClient, openClient } from './client.ts';
import { publish } from './publish.ts';
import { readExports } from './readExports.ts';
import { resources } from './resources.ts';

/** Its domains stand for databases: a model is published to one, or read from one. */
export const dictionaryService: DatabaseService = async (context) => {
  const { send, close } = await createServerRequests(context);
  const client = await openClient(context, send);
  const { report } = context;

  return {
    listDatabases: async () => (await listDomains(client)).map(({ path }) => path),
    listEntities: async () => [],
    read: async ({ database }, request) => {
      const domain = await findDomain(client, database);
      const fetch = (kind: 'assets' | 'relations' | 'complexRelations'): Promise<Rows> => {
        report({ message: getText(undefined, `DATA_DICTIONARY___READING_${kind}`) });
        return client.exportRows(kind, domain);
      };
      const exported = {
        assets: await fetch('assets'),
        relations: await fetch('relations'),
        complexRelations: await fetch('complexRelations'),
      };
      const found = readExports(exported, await findRelationKinds(client));
      if (found.assets.length === 0)
        throw Object.assign(new Error(getText(undefined, 'MODAL_WINDOW___COLLIBRA_WARNING_EMPTY_DOMAIN')), {
          type: 'warning',
          code: 'nothingToRead',
        });
      return readDomain(request, found);
    },
    apply: async (request) => {
      const domain = await findDomain(client, request.database);
      return publish(client, { ...request, domain }, (message, fraction) => report({ message, fraction }));
    },
    close: async () => {
      await client.close();
      await close();
    },
  };
};

type Rows = Awaited<ReturnType<DictionaryClient['exportRows']>>;

interface Domain {
  readonly id: string;
  readonly name: string;
  /** With the communities around it: "Company / Sales / Shop". */
  readonly path: string;
}

const listDomains = async (client: DictionaryClient): Promise<readonly Domain[]> => {
  const communities = new Map((await client.loadItems(resources.communities)).map((row) => [row['id'], row]));
  const getPath = (row: Rows[number], above: unknown, passed: ReadonlySet<unknown> = new Set()): string => {
    const id = recordOrEmpty(above)['id'];
    const community = passed.has(id) ? undefined : communities.get(id);
    const name = textOrEmpty(row['name']);
    return community ? `${getPath(community, community['parent'], new Set([...passed, id]))} / ${name}` : name;
  };
  return (await client.loadItems(resources.domains))
    .map((row) => ({ id: String(row['id']), name: textOrEmpty(row['name']), path: getPath(row, row['community']) }))
    .toSorted((left, right) => left.path.localeCompare(right.path, 'en'));
};

/** By its path, its id, or its name where no other has that. */
const findDomain = async (client: DictionaryClient, wanted = ''): Promise<string> => {
  const domains = await listDomains(client);
  const exact = domains.find(({ id, path }) => wanted === id || wanted === path);
  const named = domains.filter(({ name }) => name === wanted);
  const found = exact ?? (named.length === 1 ? named[0] : undefined);
  if (found) return found.id;
  const paths = named.map(({ path }) => path);
  throw new Error(
    getText(undefined, named.length > 1 ? 'DATA_DICTIONARY___SEVERAL_DOMAINS' : 'DATA_DICTIONARY___NO_DOMAIN', {
      name: wanted,
      paths,
    }),
  );
};

const findRelationKinds = async (client: DictionaryClient): Promise<ReadonlyMap<unknown, RelationKind>> => {
  const types = await client.loadItems(resources.relationTypes);
  const getName = (row: Rows[number], end: string) => recordOrEmpty(row[end])['name'];
  return new Map(
    (Object.entries(relationTypes) as [RelationKind, RelationType][]).flatMap(([kind, { source, role, target }]) =>
      types
        .filter(
          (each) =>
            each['role'] === role &&
            getName(each, 'sourceType') === assetTypes[source] &&
            getName(each, 'targetType') === assetTypes[target],
        )
        .map(({ id }) => [id, kind] as const),
    ),
  );
};
