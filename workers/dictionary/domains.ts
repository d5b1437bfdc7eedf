/*
 * Loads domains together with their communities, and finds the one that a text means. Both lists
 * are fetched anew on each call, so a search sees the current names and paths. A search ends with
 * exactly one domain or with an error.
 */
import { getText } from '../../config/texts/getText.ts';
import { recordOrEmpty, textOf, textOrEmpty } from '../../model/objects.ts';
import type { DictionaryClient } from './client.ts';
import { resources } from './resources.ts';

type Row = Readonly<Record<string, unknown>>;

export interface Domain {
  readonly id: string;
  readonly name: string;
  /** The path through its communities: "Company / Sales / Shop". */
  readonly path: string;
  readonly communityId: string | undefined;
  readonly typeId: string | undefined;
}

export const listDomains = async (client: DictionaryClient): Promise<readonly Domain[]> => {
  const communities = new Map((await client.loadItems(resources.communities)).map((row) => [row['id'], row]));
  const getPath = (row: Row, above: unknown, passed: ReadonlySet<unknown> = new Set()): string => {
    const id = recordOrEmpty(above)['id'];
    // The ids already passed stop the climb if parents form a circle, which would otherwise
    // recurse without end. A community that isn't in the loaded list also ends the path there.
    const community = passed.has(id) ? undefined : communities.get(id);
    const name = textOrEmpty(row['name']);
    return community ? `${getPath(community, community['parent'], new Set([...passed, id]))} / ${name}` : name;
  };
  return (await client.loadItems(resources.domains))
    .map((row) => ({
      id: String(row['id']),
      name: textOrEmpty(row['name']),
      path: getPath(row, row['community']),
      communityId: textOf(recordOrEmpty(row['community'])['id']),
      typeId: textOf(recordOrEmpty(row['type'])['id']),
    }))
    .toSorted((left, right) => left.path.localeCompare(right.path, 'en'));
};

/** Finds a domain by its path, its id, or its name if that is unique. */
export const findDomain = async (client: DictionaryClient, wanted = ''): Promise<Domain> => {
  const domains = await listDomains(client);
  // An id or a full path counts before any name, so it finds its domain even when several share
  // that name.
  const exact = domains.find(({ id, path }) => wanted === id || wanted === path);
  const named = domains.filter(({ name }) => name === wanted);
  // With two domains of the same name, neither is taken; the error lists their paths so that one
  // can be chosen.
  const found = exact ?? (named.length === 1 ? named[0] : undefined);
  if (found) return found;
  const paths = named.map(({ path }) => path);
  throw new Error(
    getText(named.length > 1 ? 'DATA_DICTIONARY___SEVERAL_DOMAINS' : 'DATA_DICTIONARY___NO_DOMAIN', {
      name: wanted,
      paths,
    }),
  );
};
