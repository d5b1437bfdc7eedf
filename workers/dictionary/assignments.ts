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
 * An asset can only have attributes and relations that are assigned to its type, and only be in domains whose type is
 * assigned to it. These assignments apply to all assets of a company, and a list that is sent replaces the old one. So
 * nothing is sent unless the old list could be read completely.
 */

interface Assigning {
  readonly types: KnownTypes;
  /** The ids of new types. */
  readonly created: ReadonlySet<unknown>;
  readonly domain: Domain;
  /** The ids of the types that the domain accepts, if the dictionary tells them. */
  readonly inDomain: ReadonlySet<unknown> | undefined;
  readonly kinds: readonly AssetKind[];
  /** The names of the attributes of each kind of asset. */
  readonly getAttributes: (kind: AssetKind) => readonly string[];
  /** Whether assignments may be changed. Otherwise, they are only compared. */
  readonly mayChange: boolean;
}

interface Assigned {
  /** The types of assets that lack something for a publication to the domain, with what is missing. */
  readonly lacking: readonly string[];
  /** A sentence for each thing that can't be changed from here. */
  readonly warnings: readonly string[];
}

/** The types of assets that the domain accepts. Nothing if the dictionary doesn't tell them. */
export const findTypesInDomain = async (
  client: DictionaryClient,
  { id, name }: Domain,
  table: Row | undefined,
): Promise<ReadonlySet<unknown> | undefined> => {
  const rows = await client.findRows(resources.assetTypesOfDomain(id));
  const ids = rows && new Set(rows.map((row) => row['id']));
  // The domain may be a glossary. If its type were changed, all glossaries would accept tables.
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
    // Mapping specifications have their own domain, whose type accepts them. If the dictionary doesn't tell what this
    // one accepts, it may be a glossary.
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
    // This is sent at once, since the assignment of another type may depend on it, and is read next.
    if (mayChange) await change.send?.();
  }
  const warnings = unknown.length > 0 ? [getText('DATA_DICTIONARY___NOT_ASSIGNED', { types: unknown.join('; ') })] : [];
  return { lacking, warnings };
};

/** An attribute or a relation that is assigned to an asset type, in the form in which it is sent. */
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
  /** Whether nothing has been assigned to the type so far. */
  readonly isNew: boolean;
  /** The type of domain that must be in the assignment. */
  readonly domainTypeId: string | undefined;
}

interface Change {
  /** The names of everything that is missing in the assignment. */
  readonly lacks: readonly string[];
  /** Nothing if the existing assignment can't be read. */
  readonly send: (() => Promise<unknown>) | undefined;
}

/** Newer servers create an assignment for each new type themselves. */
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

/** Nothing if the assignment is complete. */
const changeAssignment = (
  client: DictionaryClient,
  assignment: Row,
  { wanted, types, type, isNew, domainTypeId }: Comparing,
): Change | undefined => {
  const nothing = isNew ? [] : undefined;
  // Servers have different names for these lists.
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

/** Servers that don't return directions may not accept them either. A refused request changes nothing. */
const sendEither = (
  send: (sent: readonly Characteristic[]) => Promise<unknown>,
  given: readonly Characteristic[],
): Promise<unknown> =>
  send(withoutDuplicates(given)).catch((error: unknown) => {
    if (getStatus(error) !== 400) throw error;
    return send(withoutDuplicates(given.map((each) => omit(each, ['relationTypeDirection']))));
  });

const withoutDuplicates = (list: readonly Characteristic[]): readonly Characteristic[] => [
  ...new Map(list.map((each) => [`${each.id} ${each.relationTypeDirection}`, each])).values(),
];

interface Identified {
  readonly entry: Row;
  readonly id: string | undefined;
  readonly direction: string | undefined;
}

/** The type of an entry. The entry's own id is a different one. */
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

/** An entry in the form in which it is sent. Nothing if a part of it would be lost. */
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

  // Older servers don't return the direction. If both are possible, both are sent.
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

/** Types inherit the assignments of their parents. */
const isKindOf = (type: Row, id: unknown, types: ReadonlyMap<unknown, Row>): boolean => {
  const passed = new Set<Row>();
  for (let each: Row | undefined = type; each && !passed.has(each); each = types.get(getId(each['parent']))) {
    if (each['id'] === id) return true;
    passed.add(each);
  }
  return false;
};
