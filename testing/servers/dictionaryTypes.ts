/*
 * Keeps a small data dictionary in memory: lists of types and domains, and at most one assignment
 * per asset type, which says what characteristics and domain types it may have. The starting rows
 * depend on two options, and new rows pass checks of their members and references before they are
 * stored. Creating, changing and checking share the same lists, assignments and counter, so a call
 * sees what earlier calls added. Referenced rows must exist first: an asset type has to be created
 * before a relation type that ends at it.
 */
import { listOrEmpty, listRows, recordOrEmpty } from '../../model/objects.ts';
import { checkMembers } from './dictionaryViews.ts';

type Row = Record<string, unknown>;

/**
 * Only the two lists can be replaced later; the id and the asset type stay as they were at
 * creation.
 */
interface Assignment {
  readonly id: string;
  readonly assetTypeId: unknown;
  characteristicTypes: readonly Row[];
  domainTypeIds: readonly unknown[];
}

interface Options {
  readonly hasStewardship: boolean;
  readonly isOld: boolean;
}

/** The types that can be created, with their required and their optional members. */
const members: Readonly<Record<string, readonly [readonly string[], readonly string[]]>> = {
  domains: [['name', 'communityId', 'typeId'], ['description']],
  assetTypes: [
    ['name', 'symbolType', 'displayNameEnabled', 'ratingEnabled'],
    ['parentId', 'description', 'color'],
  ],
  attributeTypes: [
    ['name', 'kind'],
    ['stringType', 'allowedValues', 'language', 'isInteger', 'description'],
  ],
  relationTypes: [['sourceTypeId', 'role', 'targetTypeId', 'coRole'], ['description']],
  complexRelationTypes: [['name', 'symbolType', 'attributeTypes', 'legTypes'], ['description']],
};

/**
 * The lists that create accepts, since it reads the required and optional members of each from the
 * table above.
 */
export const creatable = Object.keys(members);

/** The types of a data dictionary, and the assignments that determine what assets may have. */
export const createTypes = ({ hasStewardship, isOld }: Options) => {
  // Shared by all ids that are made below, so numbers don't repeat across lists. Creating a domain
  // and then an asset type in a fresh dictionary gives "domains1" and "assetTypes2".
  let count = 0;
  // A name with an empty id gets one built from the name itself.
  const toRows = (names: Readonly<Record<string, string>>): Row[] =>
    Object.entries(names).map(([name, id]) => ({ id: id || `type ${name}`, name, system: true }));
  const [schema, table, column] = [
    '00000000-0000-0000-0001-000400000002',
    '00000000-0000-0000-0000-000000031007',
    '00000000-0000-0000-0000-000000031008',
  ] as const;
  // These arrays are returned to the caller and create appends to them, so additions are visible
  // there too.
  const types: Record<string, Row[]> = {
    communities: [{ id: 'shops', name: 'Shops' }],
    domains: ['Shop', 'Concepts'].map((name) => ({
      id: name.toLowerCase(),
      name,
      community: { id: 'shops' },
      type: { id: 'type Physical Data Dictionary' },
    })),
    domainTypes: toRows({
      'Physical Data Dictionary': '',
      Glossary: '',
      ...(hasStewardship && { 'Mapping Domain': '' }),
    }),
    // The name for tables has been changed by a person.
    assetTypes: toRows({
      Schema: schema,
      'Data Table': table,
      Column: column,
      ...(!isOld && { 'Database View': '' }),
      'Foreign Key': '',
      ...(hasStewardship && { 'Mapping Specification': '' }),
    }),
    attributeTypes: [{ id: 'type Description', name: 'Description', kind: 'STRING' }],
    relationTypes: [
      {
        id: '00000000-0000-0000-0000-000000007042',
        sourceType: { id: column },
        role: 'is part of',
        targetType: { id: table },
        coRole: 'contains',
      },
      {
        id: '00000000-0000-0000-0000-000000007043',
        sourceType: { id: schema },
        role: 'contains',
        targetType: { id: table },
        coRole: 'is part of',
      },
    ],
    complexRelationTypes: [],
    statuses: [{ id: 'candidate', name: 'Candidate' }],
  };

  // Returns the stored row itself, not a copy, and compares strictly, so a number never matches a
  // text. An unknown list fails like an unknown value.
  const findType = (list: string, key: string, value: unknown): Row => {
    const found = types[list]?.find((each) => each[key] === value);
    if (!found) throw new Error(`${list} has no ${String(value)}`);
    return found;
  };

  // Runs once, for the starting asset types only. Those added later get their assignment from
  // create or createAssignment.
  const assignments: Assignment[] = (types['assetTypes'] ?? []).map(({ id, name }) => ({
    id: `assignment of ${String(name)}`,
    assetTypeId: id,
    characteristicTypes: [{ id: 'type Description', type: 'AttributeType', min: 0, max: 1 }],
    domainTypeIds: [`type ${name === 'Mapping Specification' ? 'Mapping Domain' : 'Physical Data Dictionary'}`],
  }));
  // Checks all entries before it replaces anything, so a bad entry leaves the assignment as it
  // was. A given list replaces the former one instead of being merged with it, and a list that is
  // left out keeps the former one.
  const change = (assignment: Assignment, { characteristicTypes, domainTypeIds }: Row): Row => {
    for (const each of listRows(characteristicTypes)) {
      checkMembers(each, ['min', 'max', ...(isOld ? [] : ['relationTypeDirection'])], ['id', 'type']);
      // A type other than these two finds nothing here and is looked up among the complex relation
      // types.
      const list = { AttributeType: 'attributeTypes', RelationType: 'relationTypes' }[String(each['type'])];
      findType(list ?? 'complexRelationTypes', 'id', each['id']);
      if (each['type'] === 'RelationType' && !isOld && !each['relationTypeDirection']) throw new Error('No direction');
    }
    if (characteristicTypes) assignment.characteristicTypes = listRows(characteristicTypes);
    if (domainTypeIds) assignment.domainTypeIds = listOrEmpty(domainTypeIds);
    return showAssignment(assignment);
  };
  const showAssignment = ({ id, assetTypeId, characteristicTypes, domainTypeIds }: Assignment): Row => {
    // Entry ids are positions, so a characteristic gets another id when the order changes. A max
    // that is left out is shown as null, meaning the member is still present in JSON.
    const entries = characteristicTypes.map(({ id: typeId, type, min, max = null, relationTypeDirection }, index) => ({
      id: `entry${index}`,
      minimumOccurrences: min,
      maximumOccurrences: max,
      ...(isOld
        ? { assignedResourceId: typeId }
        : { assignedResourceReference: { id: typeId, resourceDiscriminator: type }, relationTypeDirection }),
    }));
    return {
      id,
      assetType: { id: assetTypeId },
      domainTypes: domainTypeIds.map((each) => ({ id: each })),
      [isOld ? 'characteristicTypes' : 'assignedCharacteristicTypeReferences']: entries,
    };
  };

  const create = (list: string, row: Row): Row => {
    const [needed, others] = members[list]!;
    // The table has the required members first, but checkMembers takes them last.
    checkMembers(row, others, needed);
    // Names are compared only within the same list. Relation types have no name, so this doesn't
    // apply to them.
    if (row['name'] && types[list]?.some(({ name }) => name === row['name'])) throw new Error('The name exists.');
    const created: Row = { ...row, id: `${list}${++count}` };
    // The new asset type starts with nothing assigned and no place to lie in, so changeAssignment
    // must fill this in. "assetTypes2" gets the assignment "new2". In an old dictionary there is
    // none until createAssignment is called.
    if (list === 'assetTypes' && !isOld)
      assignments.push({ id: `new${count}`, assetTypeId: created['id'], characteristicTypes: [], domainTypeIds: [] });
    if (list === 'relationTypes')
      for (const end of ['source', 'target']) created[`${end}Type`] = findType('assetTypes', 'id', row[`${end}TypeId`]);
    // Stores the whole rows in place of the bare ids; listTypesOf and checkPlace later read the id
    // of this type.
    if (list === 'domains') {
      created['type'] = findType('domainTypes', 'id', row['typeId']);
      created['community'] = findType('communities', 'id', row['communityId']);
    }
    if (list === 'complexRelationTypes') {
      for (const each of listRows(row['attributeTypes'])) {
        checkMembers(each, ['min', 'max'], ['attributeTypeId']);
        findType('attributeTypes', 'id', each['attributeTypeId']);
      }
      // Each leg takes the next number for both of its ids. A complex relation type with number 5
      // and two legs has "leg6" with "relation6", and "leg7" with "relation7".
      created['legTypes'] = listRows(row['legTypes']).map((leg) => {
        checkMembers(leg, ['coRole', 'min', 'max'], ['assetTypeId', 'targetTypeId', 'role']);
        findType('assetTypes', 'id', leg['assetTypeId']);
        return { id: `leg${++count}`, role: leg['role'], relationTypeId: `relation${count}` };
      });
    }
    // Comes after the lookups, so a row with an unknown reference is never stored, though its
    // number is used up.
    types[list]?.push(created);
    return created;
  };

  const getAssignment = (assetTypeId: unknown): Assignment | undefined =>
    assignments.find((each) => each.assetTypeId === assetTypeId);

  return {
    types,
    assignments,
    findType,
    create,
    // Gives a list with one item, or an empty list if the asset type has no assignment.
    listAssignments: (assetTypeId: string): readonly Row[] =>
      [getAssignment(assetTypeId) ?? []].flat().map(showAssignment),
    changeAssignment: (id: string, row: Row): Row => {
      checkMembers(row, ['characteristicTypes', 'statusIds', 'domainTypeIds']);
      const found = assignments.find((each) => each.id === id);
      if (!found) throw new Error(`No assignment ${id}`);
      return change(found, row);
    },
    // Fails if the asset type already has an assignment, which includes those that create adds by
    // itself.
    createAssignment: (row: Row): Row => {
      checkMembers(row, ['characteristicTypes', 'domainTypeIds'], ['assetTypeId', 'statusIds', 'defaultStatusId']);
      if (getAssignment(row['assetTypeId'])) throw new Error('There is one.');
      const created = {
        id: `own${++count}`,
        assetTypeId: row['assetTypeId'],
        characteristicTypes: [],
        domainTypeIds: [],
      };
      // Must precede the push: if an entry is refused, no half-filled assignment remains to block
      // the next attempt.
      const shown = change(created, row);
      assignments.push(created);
      return shown;
    },
    // Goes from the domain to its type, and from there to the assignments that allow this type. An
    // unknown domain throws instead of giving an empty list.
    listTypesOf: (domainId: string): readonly Row[] => {
      const { id } = recordOrEmpty(findType('domains', 'id', domainId)['type']);
      return assignments
        .filter(({ domainTypeIds }) => domainTypeIds.includes(id))
        .map(({ assetTypeId }) => findType('assetTypes', 'id', assetTypeId));
    },
    /** Fails if an asset of this type can't have that attribute or relation. */
    checkAssigned: (assetTypeId: unknown, typeId: unknown, direction?: string): void => {
      // An asset type without an assignment fails as well. The direction matters only if the
      // caller gives one and the dictionary isn't old, because old entries can't have any.
      const assigned = getAssignment(assetTypeId)?.characteristicTypes.some(
        (each) => each['id'] === typeId && (isOld || !direction || each['relationTypeDirection'] === direction),
      );
      if (!assigned) throw new Error(`${String(typeId)} isn't assigned to ${String(assetTypeId)}.`);
    },
    // Compares the type of the domain, not the domain itself, so all domains of one type accept
    // the same asset types.
    checkPlace: (assetTypeId: unknown, domainId: unknown): void => {
      const { id } = recordOrEmpty(findType('domains', 'id', domainId)['type']);
      if (!getAssignment(assetTypeId)?.domainTypeIds.includes(id))
        throw new Error(`${String(assetTypeId)} can't lie in ${String(domainId)}.`);
    },
  };
};
