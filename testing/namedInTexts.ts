import { parseJsonText } from '../common/parseJson.ts';
import { getRenamedPaths, listPlaces } from '../formats/mongoDb/pipeline/renamedPaths.ts';
import { toName } from '../formats/sql/writing/expressions.ts';
import type { Entity } from '../model/entity.ts';
import type { Id } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';
import { getProperty, isRecord, listRows, recordOrEmpty, textOrEmpty } from '../model/objects.ts';
import { getNameInDatabase } from '../modelling/items/idToNames.ts';
import { findDocumentPath } from '../modelling/keys/documentPaths.ts';
import { isLostPart } from '../modelling/keys/lostParts.ts';
import { exchangeNames } from '../modelling/names/namesInTexts.ts';
import { isReference } from '../modelling/navigation.ts';

/**
 * Finds texts that name no field any more, or another one than they were written for, without a mark on their object.
 * Those that `textEdits.ts` writes compare each field with its own id.
 */
export const findTextFaults = (given: Model): readonly string[] => findFaults(exchangeNames(given));

const findFaults = (model: Model): readonly string[] => [
  ...(model.collections ?? [])
    .filter((entity) => !isReference(entity))
    .flatMap((entity) => [
      ...sqlTexts.flatMap(([list, keyword]) =>
        listRows(getProperty(entity, list))
          .filter((row) => !recordOrEmpty(row['quorvelanMeta'])['lostColumn'])
          .flatMap((row) => findFaultOfSql(entity, textOrEmpty(row[keyword]))),
      ),
      ...listRows(entity.indexes)
        // An index without any key isn't written.
        .filter(
          (index) =>
            listRows(index['key']).length > 0 && ![index['key'], index['lostNames']].flatMap(listRows).some(isLostPart),
        )
        .flatMap((index) => findFaultOfQuery(model, entity, index['partialFilterExpression'])),
    ]),
  ...(model.buckets ?? []).flatMap(({ id, indexes }) =>
    listRows(indexes).flatMap((row) => findFaultOfCondition(model, id, row['whereClause'])),
  ),
  ...(model.views ?? []).flatMap(({ viewOn = '', pipeline, quorvelanMeta }) => {
    const entity = indexById(model.collections).get(viewOn);
    const [match] = [parseJsonText(pipeline)].flat();
    return entity && isRecord(match) && !quorvelanMeta?.hasUnclearNames && !quorvelanMeta?.lostNames
      ? findFaultOfQuery(model, entity, JSON.stringify(match['$match']))
      : [];
  }),
];

/**
 * Whether no document has a name any more that a condition has. It may have been kept for documents of another kind
 * alone, and nobody can tell later whose it was.
 */
export const losesNameOfCondition = (model: Model, before: Model): boolean => {
  const isKnown = (each: Model, names: string): boolean =>
    (each.collections ?? []).some((entity) => hasPath(each, entity, names));
  return (model.buckets ?? [])
    .flatMap(({ indexes }) => listRows(indexes))
    .some(({ whereClause }) => {
      const { names } = readCondition(whereClause);
      return names !== '' && isKnown(before, names) && !isKnown(model, names);
    });
};

const readCondition = (text: unknown) => {
  const [, path = '', id = ''] = /^(.+) <> "([^"]+)"$/.exec(textOrEmpty(text)) ?? [];
  return { path, id, names: path.slice(1, -1).replaceAll('`.`', '.') };
};

/**
 * A condition keeps a name that documents of another kind still have, and that of a deleted field, which old documents
 * may have. It says nothing of documents in other buckets.
 */
const findFaultOfCondition = (model: Model, ownerId: Id, text: unknown): readonly string[] => {
  const { path, id, names } = readCondition(text);
  const entities = model.collections ?? [];
  if (entities.some((entity) => hasPath(model, entity, names))) return [];
  return entities.flatMap((entity) => {
    const found = entity.bucketId === ownerId ? findDocumentPath(model, entity, id)?.names.join('.') : undefined;
    return found === undefined || found === names ? [] : [describe(entity, id, `${path}, and not ${found}`)];
  });
};

const sqlTexts = [
  ['chkConstr', 'constrExpression'],
  ['Indxs', 'indxFilterExpression'],
  ['properties', 'expression'],
] as const;

const findFaultOfSql = (entity: Entity, text: string): readonly string[] => {
  const [, written, id = ''] = /^(.+) <> '([^']+)'$/.exec(text) ?? [];
  if (!written) return [];
  const field = indexById(entity.properties).get(id);
  // A field may have another id after a merge.
  const isRight = (field ? [field] : (entity.properties ?? [])).some(
    (each) => getNameInDatabase(each).toLowerCase() === toName(written),
  );
  return isRight ? [] : [describe(entity, id, text)];
};

const findFaultOfQuery = (model: Model, entity: Entity, text: unknown): readonly string[] => {
  const query = parseJsonText(text);
  const [[path, condition] = []] = isRecord(query) ? Object.entries(query) : [];
  const id = isRecord(condition) ? condition['$ne'] : undefined;
  if (path === undefined || typeof id !== 'string') return [];
  const found = findDocumentPath(model, entity, id)?.names.join('.');
  const isRight = found === path || (!found && (hasPath(model, entity, path) || !isDescribed(model, entity)));
  return isRight ? [] : [describe(entity, id, `${String(text)}, and not ${found}`)];
};

/** Nobody knows what the documents have if no field is left, or if there may be others. */
const isDescribed = (model: Model, entity: Entity): boolean => {
  const { places, open } = listPlaces(model, entity.id, () => false);
  return places.length > 0 && !open.has('');
};

const hasPath = (model: Model, entity: Entity, path: string): boolean =>
  getRenamedPaths({ model, before: model }, entity.id, (name) => path.includes(name)).has(path);

const describe = (entity: Entity, id: Id, text: string): string => `${entity.id} names the field ${id} as ${text}`;
