import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';
import { isChoice, isSubschema, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findDefinition, resolveEntity } from '../jsonSchema/findDefinition.ts';
import { getSchemaName } from '../jsonSchema/writing.ts';

interface PlainDocument {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: TreeItem;
  readonly data: unknown;
}

/**
 * A document as DynamoDB takes it: each value under the code of its type. The entity tells sets from lists, and binary
 * data from text; an attribute that it doesn't have goes by its value.
 */
export const getDefaultDynamoDbJsonData = ({
  model,
  collection,
  data,
}: PlainDocument): Readonly<Record<string, unknown>> => {
  const root = resolveEntity(collection, model);
  const resolve = (item: TreeItem | undefined, depth = 0): TreeItem | undefined =>
    item && isReference(item) && depth < 100 ? resolve(findDefinition(item, { model, root }), depth + 1) : item;
  const listChildren = (item: TreeItem | undefined): readonly TreeItem[] =>
    (item?.properties ?? []).flatMap((child) => (isChoice(child) || isSubschema(child) ? listChildren(child) : child));

  const convertRecord = (record: Readonly<Record<string, unknown>>, item: TreeItem | undefined) => {
    const fields = new Map(listChildren(item).map((field) => [field['sampleName'] || getSchemaName(field), field]));
    const entries = Object.entries(record).map(
      ([name, value]) => [name, convert(value, resolve(fields.get(name)))] as const,
    );
    return Object.fromEntries(entries.filter(([, typed]) => !('NULL' in typed)));
  };

  const convert = (value: unknown, field: TreeItem | undefined): object => {
    const type = typeOf(field);
    if (value === null || value === undefined) return { NULL: true };
    if (typeof value === 'object' && field?.type === 'string') return { S: JSON.stringify(value) };
    if (isRecord(value)) return { M: convertRecord(value, field) };
    if (Array.isArray(value)) {
      const code = setCodes.get(type);
      // The database refuses an empty set.
      if (code) return value.length > 0 ? { [code]: [...new Set(value.map(String))] } : { NULL: true };
      const items = listChildren(field);
      return { L: value.map((entry, place) => convert(entry, resolve(items[place] ?? items.at(-1)))) };
    }
    if (typeof value === 'boolean') return { BOOL: value };
    return { [type === 'binary' ? 'B' : typeof value === 'number' ? 'N' : 'S']: String(value) };
  };

  return isRecord(data) ? convertRecord(data, root) : {};
};

const setCodes = new Map([
  ['stringSet', 'SS'],
  ['numberSet', 'NS'],
  ['binarySet', 'BS'],
]);

/** The plain document of a typed one. What has no code of a type stays as it is. */
export const convertDynamoDbToJsonData = (typed: unknown): unknown =>
  isRecord(typed) ? Object.fromEntries(Object.entries(typed).map(([name, value]) => [name, toPlain(value)])) : typed;

const toPlain = (typed: unknown): unknown => {
  const entries = isRecord(typed) ? Object.entries(typed) : [];
  const [code, value] = entries.length === 1 ? (entries[0] ?? []) : [];
  if (code === 'NULL') return null;
  if (code === 'N') return Number(value);
  if (code === 'M') return convertDynamoDbToJsonData(value);
  if (code === 'NS' && Array.isArray(value)) return value.map(Number);
  if (code === 'L' && Array.isArray(value)) return value.map(toPlain);

  return ['S', 'B', 'BOOL', 'SS', 'BS'].includes(code ?? '') ? value : typed;
};
