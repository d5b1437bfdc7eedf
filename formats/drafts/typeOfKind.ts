import { memoize } from '../../common/memoize.ts';
import type { NeutralType } from '../../config/descriptors/typeDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { omit } from '../../model/objects.ts';
import { getChildType, getDefaultType, isArray, isDocument, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { findJsonType, isJsonType, type JsonKind } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getModes } from '../../modelling/typeMapping/findType.ts';
import { findTypeByDescriptor } from '../../modelling/typeMapping/typeDescriptors.ts';
import type { Values } from './draft.ts';
import { findKindByName, isNumberKind, numberKinds, type ValueKind, valueKinds } from './valueKinds.ts';

export interface KindType {
  readonly type: string;
  /** Values that describe the type more closely than its name: a mode, a format, a subtype. */
  readonly values?: Values;
  /** Whether the field is a JSON text, so that fields below it have the types of JSON. */
  readonly holdsJson?: boolean;
}

/** The target's type for a kind of value. Nothing for a document or an array where fields can't be nested. */
export const findTypeOfKind = (target: TargetConfigs, kind: ValueKind, notation?: string): KindType | undefined => {
  const known = getKnownTypes(target);
  const key = `${kind} ${notation}`;
  if (!known.has(key)) known.set(key, search(target, kind, notation));

  return known.get(key);
};

/** The kind of a numeric field. The name of its type may not tell whether it has decimals. */
export const findNumberKind = (target: TargetConfigs, field: TreeItem): ValueKind | undefined =>
  (['number', ...numberKinds] as const).findLast((kind) => {
    const { type, values } = findTypeOfKind(target, kind) ?? {};
    return type === typeOf(field) && (values?.['mode'] ?? '') === (field.mode ?? '');
  });

/** The target's type for a kind of value inside of a JSON text. */
export const findJsonTypeOfKind = (target: TargetConfigs, kind: ValueKind): KindType | undefined => {
  const type = findJsonType(target, isNumberKind(kind) ? 'number' : (jsonKinds[kind] ?? 'string'));

  return type === undefined ? undefined : { type, holdsJson: true };
};

const jsonKinds: Partial<Record<ValueKind, JsonKind>> = {
  document: 'object',
  array: 'array',
  boolean: 'boolean',
  null: 'null',
};

const getKnownTypes = memoize((_target: TargetConfigs) => new Map<string, KindType | undefined>());

const search = (target: TargetConfigs, kind: ValueKind, notation?: string): KindType | undefined => {
  if (kind === 'document' || kind === 'array') return findNestingType(target, kind) ?? findJsonHolder(target, kind);
  if (kind === 'number') {
    const found = search(target, 'double');
    return found?.values?.['mode'] ? { ...found, values: { ...found.values, mode: '' } } : found;
  }

  const { holds, names = [], family, otherwise } = valueKinds[kind];
  return (
    (notation ? findByContent(target, { format: notation }) : undefined) ??
    (holds && findByContent(target, holds)) ??
    findByName(target, names) ??
    (family ? findByFamily(target, family) : undefined) ??
    (otherwise ? search(target, otherwise) : { type: getDefaultType(target) })
  );
};

/** Only exact matches count here: a size without "floating" would turn prices into whole numbers. */
const findByContent = (target: TargetConfigs, wanted: NeutralType): KindType | undefined => {
  const fitting = (target.fieldConfiguration.typeDescriptors ?? []).filter(
    ({ mode, format, capacity = 0 }) =>
      mode === wanted.mode && format === wanted.format && capacity >= (wanted.capacity ?? 0),
  );
  const found = findTypeByDescriptor(wanted, fitting);
  const type = found?.schema['childType'] ?? found?.schema['type'];
  if (!found || typeof type !== 'string') return undefined;

  return { type, values: { ...found.defaultValues, ...omit(found.schema, ['type', 'childType']) } };
};

const findByName = (target: TargetConfigs, names: readonly string[]): KindType | undefined => {
  const types = getOwnTypes(target);
  for (const name of names) {
    const isNamed = (other: string): boolean => other.toLowerCase() === name.toLowerCase();
    const type = types.find(isNamed) ?? types.find((other) => getModes(target, other).some(isNamed));
    if (type === undefined) continue;

    const mode = getModes(target, type).find(isNamed);
    return { type, ...(mode && { values: { mode } }) };
  }
  return undefined;
};

/** A family that only has whole numbers has no type for a price. */
const findByFamily = (target: TargetConfigs, family: string): KindType | undefined => {
  const type = getChildType(target, family);
  return type !== undefined && getOwnTypes(target).includes(type) && !findKindByName(type) ? { type } : undefined;
};

const findNestingType = (target: TargetConfigs, kind: 'document' | 'array'): KindType | undefined => {
  const types = getOwnTypes(target).filter((type) => (kind === 'array' ? isArray : isDocument)(target, type));
  const preferred = [getChildType(target, kind), ...(valueKinds[kind].names ?? [])];
  const type = preferred.find((name) => name !== undefined && types.includes(name)) ?? types[0];
  if (type === undefined) return undefined;

  const holder = findJsonHolder(target, kind);
  return holder?.type === type ? holder : { type };
};

const findJsonHolder = (target: TargetConfigs, kind: 'document' | 'array'): KindType | undefined => {
  const held = findJsonTypeOfKind(target, kind)?.type;
  const holders = Object.entries(target.fieldConfiguration.parentChildMap.subtypes).flatMap(([type, subtypes]) =>
    Object.entries(subtypes)
      .filter(([, { parentType }]) => held !== undefined && parentType === held)
      .map(([subtype]) => ({ type, values: { subtype }, holdsJson: true })),
  );

  return holders.find(({ type }) => /json/i.test(type)) ?? holders[0];
};

const getOwnTypes = (target: TargetConfigs): readonly string[] =>
  Object.keys(target.fieldConfiguration.options).filter((type) => !isJsonType(target, type));
