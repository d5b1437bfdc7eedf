/*
 * Turns the text of an ER diagram into parts of a model: entities with their fields and keys,
 * relationships, containers and a title. The text is first parsed or refused, then each entity
 * becomes a draft, buildParts makes collections of the drafts, and findLines matches the lines of
 * the diagram with these collections. The object called reading is shared by these steps and
 * changes on the way: drafting adds ids of fields to marked and names to unknownTypes. Both are
 * complete only when all entities are drafted, so the search for lines and the warning about types
 * have to come later.
 */
import {
  detectEr,
  type ErAttribute,
  type ErEntity,
  type ErParseResult,
  parseEr,
} from '@mermaid-js/diagram-er/language';
import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { getDefaultType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNewContainer } from '../../modelling/items/newEntities.ts';
import { buildParts } from '../drafts/buildParts.ts';
import type { EntityDraft, FieldDraft } from '../drafts/draft.ts';
import { findKindByName } from '../drafts/valueKinds.ts';
import { createRelationships } from '../erDiagrams/createRelationships.ts';
import { findNamedType } from '../erDiagrams/findNamedType.ts';
import { readWrittenType } from '../erDiagrams/writtenTypes.ts';
import { createReadFailure, getPlaceAt } from '../reading/readFailure.ts';
import type { Reader, ReadRequest, ReadWarning } from '../reading/reader.ts';
import { findLines, type MarkedFields } from './findLines.ts';
import { readLabel, readNotes, readTitle } from './labels.ts';

/** Reads the entities and relationships of an ER diagram. Its groups become containers. */
export const readMermaid: Reader = async (request) => {
  const { file, target, report } = request;
  const written = await file.readText();
  // The parser doesn't accept an empty comment.
  const text = written.replaceAll(/^([^\S\n]*)%%$/gm, '$1  ');
  // Two blanks take the place of each %%, so the text keeps its length and the place of a fault is
  // also right in the file as written.
  const { model: diagram, ast } = parse(request, text);
  report(getTargetText(target, 'MERMAID__RE_LOG_PROCESSING_ENTITIES'));
  // A group without any entity among its members gets no container.
  const buckets = diagram.subgraphs
    .filter(({ members }) => diagram.entities.some(({ name }) => members.includes(name)))
    .map(({ title, members }) => ({ bucket: getNewContainer({ target, data: { name: readLabel(title) } }), members }));
  // If a name is a member of several groups, the last of them wins, as a later entry of a map
  // replaces an earlier one.
  const containerOf = new Map(buckets.flatMap(({ bucket, members }) => members.map((name) => [name, bucket.id])));

  const reading: Reading = {
    ...request,
    notes: readNotes(text, ast),
    marked: { PK: new Set(), FK: new Set(), UK: new Set() },
    unknownTypes: new Set(),
  };
  // The ids are made before the drafts, so that the drafts and findLines agree on which entity a
  // name in a line means.
  const ids = new Map(diagram.entities.map(({ name }) => [name, getNewGuid()]));
  const entities = diagram.entities.map((entity) =>
    draftEntity(reading, entity, { id: ids.get(entity.name) ?? '', bucketId: containerOf.get(entity.name) }),
  );
  // As in scripts, columns keep their order, and lists stay in their entity.
  const { parts, warnings = [] } = buildParts({ ...request, options: {} }, { entities });

  report(getTargetText(target, 'MERMAID__RE_LOG_PROCESSING_RELATIONSHIPS'));
  const { collections = [] } = parts;
  // Needs the collections as buildParts made them, and the marks that drafting has collected.
  const { lines, warnings: lost } = await findLines({ ...reading, diagram, collections, ids });
  const title = readTitle(text);
  return {
    parts: {
      ...parts,
      relationships: createRelationships({ target, collections, lines }),
      buckets: buckets.map(({ bucket }) => bucket),
      ...(title && { modelProperties: { modelName: title, code: title } }),
    },
    warnings: [...describeUnknownTypes(reading), ...warnings, ...lost],
  };
};

/**
 * The order of the checks decides which message a user sees: first the kind of diagram, then the
 * first syntax error with its place, and only then the lack of entities.
 */
const parse = ({ target }: ReadRequest, text: string): ErParseResult => {
  if (!detectEr(text)) throw createReadFailure(getTargetText(target, 'MERMAID__RE_NOT_ERD_ERROR_MESSAGE'));

  // A large model should not be refused for its number of entities or lines.
  const unlimited = { maxNodes: Infinity, maxEdges: Infinity };
  const result = parseEr(text, unlimited);
  // Only errors stop the reading. Diagnostics of a lower severity are passed over.
  const fault = result.diagnostics.find(({ severity }) => severity === 'error');
  if (fault) {
    const message = `${getTargetText(target, 'MERMAID__RE_INTERNAL_PARSING_ERROR_MESSAGE')} ${fault.message}`;
    throw createReadFailure(message, { place: getPlaceAt(text, fault.range.start) });
  }
  if (result.model.entities.length === 0) {
    throw createReadFailure(getTargetText(target, 'MERMAID__RE_EMPTY_FILE_ERROR_MESSAGE'));
  }
  return result;
};

interface Reading extends ReadRequest {
  /** Comments by the ids of attributes. */
  readonly notes: ReadonlyMap<string, string>;
  /**
   * The ids of the fields with each mark. A field with "PK, FK" is in two of the sets.
   */
  readonly marked: Readonly<Record<keyof MarkedFields, Set<Id>>>;
  /**
   * Types as they are written, each once however many fields have it.
   */
  readonly unknownTypes: Set<string>;
}

const draftEntity = (
  reading: Reading,
  { name, alias, attributes }: ErEntity,
  { id, bucketId }: { readonly id: Id; readonly bucketId: Id | undefined },
): EntityDraft => {
  const fields = attributes.map((written) => {
    const fieldId = getNewGuid();
    // Has to come before the marks are collected, as a star adds PK to the keys and goes away from
    // the name.
    const attribute = withStarAsKey(written);
    // Marks may be in small letters, while the sets have capitals as keys. The cast relies on the
    // parser giving no other marks than these three.
    for (const key of attribute.keys) reading.marked[key.toUpperCase() as keyof MarkedFields].add(fieldId);
    return { ...draftField(reading, attribute), id: fieldId };
  });
  const unique = fields.filter((field) => reading.marked.UK.has(field.id));
  // For an entity A with UK on c and d this is "A_c_d_uk". All fields with UK share this one key.
  const keyName = [readLabel(name), ...unique.map((field) => field.name), 'uk'].join('_');

  return {
    id,
    name: readLabel(alias || name),
    // A diagram may call an entity by a short name, and show another one.
    values: { code: readLabel(name), ...(bucketId && { bucketId }) },
    fields,
    uniqueKeys: unique.length > 0 ? [{ name: keyName, fieldIds: unique.map((field) => field.id) }] : [],
  };
};

/** "int *id" says the same as "int id PK". */
const withStarAsKey = (attribute: ErAttribute): ErAttribute =>
  attribute.name.startsWith('*')
    ? { ...attribute, name: attribute.name.slice(1), keys: [...new Set([...attribute.keys, 'PK' as const])] }
    : attribute;

const draftField = ({ target, notes, unknownTypes }: Reading, attribute: ErAttribute): FieldDraft => {
  const { id, type: written, name, keys, comment } = attribute;
  const { name: typeName, isList, values } = readWrittenType(written);
  // In a diagram, the names of types have no blanks.
  const found = findNamedType(target, typeName) ?? findNamedType(target, typeName.replaceAll('_', ' '));
  // Keeps the type as written, with its size or brackets, so that the warning shows what is in the
  // diagram.
  if (!found) unknownTypes.add(written);
  const isKey = keys.some((key) => key.toUpperCase() === 'PK');
  // The text in quotes behind an attribute goes before a %% comment.
  const description = readLabel(comment) || notes.get(id);
  const own = { ...(description && { description }), ...(isKey && { primaryKey: true, required: true }) };
  // A size in the diagram replaces one that comes with the type found, as it is spread later.
  // Without a type found, only the kind string remains.
  const value: FieldDraft = {
    kind: 'string',
    ...(found && { type: found.type }),
    values: { ...found?.values, ...values },
  };

  // A list may be a JSON text, which has no types of the target.
  const item: FieldDraft = { kind: findKindByName(typeName) ?? 'string', values };
  // The description and the key belong to the list itself, the written size to its only item:
  // varchar(20)[] becomes an array with one varchar in it.
  return isList
    ? { name, kind: 'array', values: own, children: [item] }
    : { ...value, name, values: { ...value.values, ...own } };
};

/**
 * All unknown types go into one warning, which also names the default type of the target.
 */
const describeUnknownTypes = ({ target, unknownTypes }: Reading): readonly ReadWarning[] => {
  if (unknownTypes.size === 0) return [];
  const texts = { defaultType: getDefaultType(target), types: [...unknownTypes].join(', ') };

  return [{ message: getTargetText(target, 'MERMAID__RE_LOG_NOT_MAPPED_TYPES', texts) }];
};
