import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import {
  type AssetKind,
  ownPrefix,
  type RelationKind,
  relationTypes,
} from '../../formats/dataDictionary/operatingModel.ts';
import { listRows, omit, recordOrEmpty, textOf } from '../../model/objects.ts';
import { getStatus } from '../clouds/registryRequests.ts';
import type { DictionaryClient } from './client.ts';
import type { Domain } from './domains.ts';
import { getId, resources } from './resources.ts';
import type { KnownTypes } from './types.ts';

type Row = Readonly<Record<string, unknown>>;

/*
 * An asset takes only attributes and relations that are assigned to its type, and lies only in domains whose type is. All
 * of a company's assets follow these assignments, and a list that is sent takes the place of the one that was there. So
 * nothing is sent unless all of the list could be read.
 */

interface Assigning {
  readonly types: KnownTypes;
  /** The ids of types that are new. */
  readonly created: ReadonlySet<unknown>;
  readonly domain: Domain;
  /** The ids of those that it takes, where the dictionary says. */
  readonly inDomain: ReadonlySet<unknown> | undefined;
  readonly kinds: readonly AssetKind[];
  /** The names of the attributes that assets of a kind have. */
  readonly getAttributes: (kind: AssetKind) => readonly string[];
  /** Without it, they are only compared. */
  readonly mayChange: boolean;
}

interface Assigned {
  /** The types of assets that lacked something for a publication to the domain, with what that is. */
  readonly lacking: readonly string[];
  /** What can't be changed from here: a sentence each. */
  readonly warnings: readonly string[];
}

/** The types of assets that the domain takes. Nothing where the dictionary doesn’t say. */
export const findTypesInDomain = async (
  client: DictionaryClient,
  { id, name }: Domain,
  table: Row | undefined,
): Promise<ReadonlySet<unknown> | undefined> => {
  const rows = await client.findRows(resources.assetTypesOfDomain(id));
  const ids = rows && new Set(rows.map((row) => row['id']));
  // A glossary, say. It would take tables from everybody if that were changed for it.
  if (table && ids && !ids.has(table['id'])) throw new Error(getText('DATA_DICTIONARY___TAKES_NO_TABLES', { name }));
  return ids;
};

export const assign = async (client: DictionaryClient, assigning: Assigning): Promise<Assigned> => {
  const { types, created, domain, inDomain, kinds, mayChange } = assigning;
  const lacking: string[] = [];
  const unknown: string[] = [];
  for (const kind of kinds) {
    const type = types.assets.get(kind) ?? {};
    const { id, name } = type;
    const isNew = created.has(id);
    const isOwn = isNew || String(name).startsWith(ownPrefix);
    // Mapping specifications have a domain of their own, whose type takes them. Where the dictionary doesn’t say what this
    // one takes, it may be a glossary.
    const isTaken = kind === 'mapping' || (inDomain ? inDomain.has(id) : !isOwn);
    const comparing = {
      wanted: listWanted(kind, assigning),
      types,
      type,
      isNew,
      domainTypeId: isTaken ? undefined : domain.typeId,
    };
    const assignments = await client.findRows(resources.assignmentsOfType(String(id)));
    const change =
      assignments?.length === 0 && isOwn
        ? await createAssignment(client, comparing)
        : changeAssignment(client, assignments?.find(({ scope }) => !scope) ?? {}, comparing);
    if (!change) continue;

    const label = [name, change.lacks.join(', ')].filter(Boolean).join(': ');
    (change.send ? lacking : unknown).push(label);
    // At once: a type may follow the assignment of another, which is read for it then.
    if (mayChange) await change.send?.();
  }
  const warnings = unknown.length > 0 ? [getText('DATA_DICTIONARY___NOT_ASSIGNED', { types: unknown.join('; ') })] : [];
  return { lacking, warnings };
};

/** An attribute or a relation that an asset type takes, in the words in which it is sent. */
interface Characteristic {
  readonly id: string;
  readonly type: string;
  readonly min: number;
  readonly max?: number;
  readonly relationTypeDirection?: string;
}

type Wanted = Characteristic & { readonly name: string };

const directions = { source: 'TO_TARGET', target: 'TO_SOURCE' } as const;

const listWanted = (kind: AssetKind, { types, getAttributes }: Assigning): readonly Wanted[] => [
  ...getAttributes(kind).map((name) => ({
    name,
    id: String(types.attributes.get(name)?.['id']),
    type: 'AttributeType',
    min: 0,
  })),
  ...[...types.relations].flatMap(([relation, { id }]) =>
    listEnds(relation, kind).map((end) => ({
      name: relationTypes[relation][end === 'source' ? 'role' : 'coRole'],
      id: String(id),
      type: 'RelationType',
      min: 0,
      relationTypeDirection: directions[end],
    })),
  ),
];

const listEnds = (relation: RelationKind, kind: AssetKind) =>
  (['source', 'target'] as const).filter((end) => relationTypes[relation][end] === kind);

const toSent = (wanted: Wanted): Characteristic => omit(wanted, ['name']);

interface Comparing {
  readonly wanted: readonly Wanted[];
  readonly types: KnownTypes;
  readonly type: Row;
  /** Nobody has assigned anything to it. */
  readonly isNew: boolean;
  /** One that the assignment must name. */
  readonly domainTypeId: string | undefined;
}

interface Change {
  /** The names of what the type doesn't take yet. */
  readonly lacks: readonly string[];
  /** Nothing where what is there can't be read. */
  readonly send: (() => Promise<unknown>) | undefined;
}

/** Newer servers give each new type its assignment themselves. */
const createAssignment = async (
  client: DictionaryClient,
  { wanted, type, domainTypeId }: Comparing,
): Promise<Change> => {
  const statuses = await client.loadItems(resources.statuses);
  const first = (statuses.find(({ name }) => name === 'Candidate') ?? statuses[0])?.['id'];
  const send = (characteristicTypes: readonly Characteristic[]) =>
    client.create(resources.assignments, {
      assetTypeId: type['id'],
      statusIds: [first],
      defaultStatusId: first,
      characteristicTypes,
      ...(domainTypeId && { domainTypeIds: [domainTypeId] }),
    });
  return { lacks: [], send: () => sendEither(send, wanted.map(toSent)) };
};

/** Nothing where the type takes all. */
const changeAssignment = (
  client: DictionaryClient,
  assignment: Row,
  { wanted, types, type, isNew, domainTypeId }: Comparing,
): Change | undefined => {
  const nothing = isNew ? [] : undefined;
  // Servers differ in what they call them.
  const lists = [assignment['assignedCharacteristicTypeReferences'], assignment['characteristicTypes'], nothing];
  const entries = lists.filter(Array.isArray).toSorted((left, right) => right.length - left.length)[0];
  const known = listRows(entries).map(identify);
  const lacking = wanted.filter(
    ({ id, relationTypeDirection }) =>
      !known.some((each) => each.id === id && (!each.direction || each.direction === relationTypeDirection)),
  );
  const domainTypes = assignment['domainTypes'] ?? nothing;
  const domainTypeIds = listRows(domainTypes).map(({ id }) => id);
  const lacksDomain = domainTypeId !== undefined && !domainTypeIds.includes(domainTypeId);
  if (lacking.length === 0 && !lacksDomain) return undefined;

  const kept = known.map((each) => toCharacteristics(each, types, type));
  const isReadable =
    textOf(assignment['id']) !== undefined &&
    (lacking.length === 0 || (kept.length === entries?.length && kept.every(({ length }) => length > 0))) &&
    (!lacksDomain || (Array.isArray(domainTypes) && domainTypeIds.every(Boolean)));
  const characteristicTypes = [...kept.flat(), ...lacking.map(toSent)];
  const resource = resources.assignment(String(assignment['id']));
  const send = (sent: readonly Characteristic[]) =>
    client.change(resource, {
      ...(lacking.length > 0 && { characteristicTypes: sent }),
      ...(lacksDomain && { domainTypeIds: [...domainTypeIds, domainTypeId] }),
    });
  return {
    lacks: entries ? shortenList(lacking.map(({ name }) => name)) : [],
    send: !isReadable
      ? undefined
      : known.some(({ direction }) => direction)
        ? () => send(characteristicTypes)
        : () => sendEither(send, characteristicTypes),
  };
};

/** Servers that say no directions may not take them either. What they refuse changes nothing. */
const sendEither = (
  send: (sent: readonly Characteristic[]) => Promise<unknown>,
  given: readonly Characteristic[],
): Promise<unknown> =>
  send(withoutTwins(given)).catch((error: unknown) => {
    if (getStatus(error) !== 400) throw error;
    return send(withoutTwins(given.map((each) => omit(each, ['relationTypeDirection']))));
  });

const withoutTwins = (list: readonly Characteristic[]): readonly Characteristic[] => [
  ...new Map(list.map((each) => [`${each.id} ${each.relationTypeDirection}`, each])).values(),
];

interface Identified {
  readonly entry: Row;
  readonly id: string | undefined;
  readonly direction: string | undefined;
}

/** Of which type an entry is. Its own id is another. */
const identify = (entry: Row): Identified => {
  const { assignedResourceId, assignedResourceReference, attributeType, relationType, complexRelationType } = entry;
  const reference = recordOrEmpty(assignedResourceReference ?? attributeType ?? relationType ?? complexRelationType);
  return {
    entry,
    id: textOf(assignedResourceId) ?? textOf(reference['id']),
    direction: Object.values(directions).find(
      (each) => each === (entry['relationTypeDirection'] ?? entry['roleDirection']),
    ),
  };
};

/** An entry as it is sent. Nothing where something of it would be lost. */
const toCharacteristics = (
  { entry, id, direction }: Identified,
  { all }: KnownTypes,
  assetType: Row,
): readonly Characteristic[] => {
  const { minimumOccurrences: min, maximumOccurrences: max, readOnly, hidden } = entry;
  if (!id || typeof min !== 'number' || readOnly || hidden) return [];
  const limits = { id, min, ...(typeof max === 'number' && { max }) };
  if (all.attributeTypes.has(id)) return [{ ...limits, type: 'AttributeType' }];
  if (all.complexRelationTypes.has(id)) return [{ ...limits, type: 'ComplexRelationType' }];

  // Older servers don't say the direction. Where both are possible, none is lost.
  const relation = all.relationTypes.get(id);
  const possible = (['source', 'target'] as const)
    .filter((end) => isKindOf(assetType, getId(relation?.[`${end}Type`]), all.assetTypes))
    .map((end) => directions[end]);
  return (direction && relation ? [direction] : possible).map((relationTypeDirection) => ({
    ...limits,
    type: 'RelationType',
    relationTypeDirection,
  }));
};

/** Types have what their parents have. */
const isKindOf = (type: Row, id: unknown, types: ReadonlyMap<unknown, Row>): boolean => {
  const passed = new Set<Row>();
  for (let each: Row | undefined = type; each && !passed.has(each); each = types.get(getId(each['parent']))) {
    if (each['id'] === id) return true;
    passed.add(each);
  }
  return false;
};
