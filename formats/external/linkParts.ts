import { isAddress } from '../../common/address.ts';
import { shortenList } from '../../common/shortenList.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys } from '../../model/propertyRoles.ts';
import {
  addExternalDefinition,
  type AddedDefinition,
  type ModelWithFiles,
} from '../../modelling/external/externalDefinitions.ts';
import { getPathToFile, splitReference, toLink, type LinkKind } from '../../modelling/external/links.ts';
import { repairLinks } from '../../modelling/edits/repairLinks.ts';
import { isReference } from '../../modelling/navigation.ts';
import { describeLostUses } from '../../modelling/references/lostUses.ts';
import { findAllReferences } from '../../modelling/references/allReferences.ts';
import { createRefText } from '../../modelling/references/definitions.ts';
import type { ReadResult, ReadWarning } from '../reading/reader.ts';

/** The result of an import. */
export interface Imported {
  readonly result: ReadResult;
  /** The path of the file, for references relative to it. */
  readonly basePath: string;
}

/** A place in another file that a field of an import refers to. */
export interface ForeignPlace {
  readonly filePath: string;
  readonly fieldRelativePath: string;
  /** Whether the reader has already copied it as a definition of the entity. */
  readonly isCopied: boolean;
  /** Whether the schema refers to the file by a relative path. */
  readonly isRelative: boolean;
}

/** The places in other files that the import refers to, by the ids of the referring fields. */
export const findForeignPlaces = ({ result: { parts, origins = {} }, basePath }: Imported) => {
  const places = new Map<Id, ForeignPlace>();
  const visit = (field: Field): void => {
    const origin = isReference(field) ? origins[field.ref ?? ''] : undefined;
    // If a reader couldn't find the target of a reference, the field is a plain one, but still has the text of the
    // reference.
    const text = origin ?? (isReference(field) ? undefined : field.$ref);
    const { link, fragment } = splitReference(text ?? '');
    if (link && (origin || !/^(?!file:|https?:)[a-z][\w+.-]+:/i.test(link))) {
      const named = origin || link.includes('://') ? link : withoutEscapes(link);
      const filePath = getPathToFile({ link: named }, { currentModelPath: basePath, defaultModelPath: '' });
      const fieldRelativePath = `#${withoutEscapes(fragment)}`;
      const isRelative = !isAddress(filePath) && (origin !== undefined || named !== filePath);
      places.set(field.id, { filePath, fieldRelativePath, isCopied: origin !== undefined, isRelative });
    }
    field.properties?.forEach(visit);
  };
  for (const { properties = [], definitions } of parts.collections ?? []) {
    properties.forEach(visit);
    definitions?.properties?.filter(({ id }) => !Object.hasOwn(origins, id)).forEach(visit);
  }
  parts.definitions?.forEach(visit);

  return places;
};

export interface Linking extends ModelWithFiles {
  /** The kind of link for files with relative paths. */
  readonly kind: LinkKind;
}

interface LinkedImports {
  readonly model: Model;
  readonly results: readonly ReadResult[];
  /** What has hung on fields that these files don't have any more. */
  readonly lost: readonly string[];
}

/**
 * Adds an external definition for each of those places, and references to them. Parts that can't be read stay as they
 * are. So do copies of definitions that refer to themselves, which are complete anyway.
 */
export const createExternalDefinitionsReferences = (linking: Linking, imports: readonly Imported[]): LinkedImports => {
  let { model } = linking;
  const lost: string[] = [];
  const known = new Map<string, IdPath | undefined>();
  const define = ({ filePath, fieldRelativePath, isCopied, isRelative }: ForeignPlace, warnings: ReadWarning[]) => {
    const key = `${isCopied} ${filePath}${fieldRelativePath}`;
    if (known.has(key)) return known.get(key);

    const link = toLink(filePath, isRelative ? linking.kind : 'absolute', linking.folders);
    const added = addExternalDefinition({ ...linking, model }, { ...link, fieldRelativePath });
    const taken = added?.isCut && isCopied ? undefined : added;
    model = taken?.model ?? model;
    lost.push(...(taken?.lost ?? []));
    known.set(key, taken?.refIdPath);
    if (taken) warnings.push(...describeGaps(taken, link.link + fieldRelativePath));
    return taken?.refIdPath;
  };

  const results = imports.map((imported) => {
    const warnings = [...(imported.result.warnings ?? [])];
    const paths = new Map([...findForeignPlaces(imported)].map(([id, place]) => [id, define(place, warnings)]));
    return paths.size > 0 ? withReferences({ ...imported.result, warnings }, { model, paths }) : imported.result;
  });
  const { target, model: before } = linking;
  const repaired = repairLinks({ target, model }, before);
  return { model: repaired, results, lost: [...lost, ...describeLostUses({ target, model: before }, repaired)] };
};

const describeGaps = ({ isCut, missed }: AddedDefinition, place: string): readonly ReadWarning[] => {
  const paths = shortenList(missed, 5).join(', ');
  return [
    ...(paths ? [getText('EXTERNAL_DEFINITIONS___GAPS', { place, paths })] : []),
    ...(isCut ? [`${place}: ${getText('MODAL_WINDOW___RECURSIVE_EXTERNAL_DEFINITIONS')}`] : []),
  ].map((message) => ({ message }));
};

const withReferences = (
  result: ReadResult,
  { model, paths }: { readonly model: Model; readonly paths: ReadonlyMap<Id, IdPath | undefined> },
): ReadResult => {
  const { parts, origins = {}, warnings } = result;
  const resolved = new Set<string | undefined>();
  const refer = (field: Field): Field => {
    const refIdPath = paths.get(field.id);
    const definition = indexById(model.externalDefinitions?.properties).get(refIdPath?.at(-1) ?? '');
    if (!definition) return field;

    resolved.add(field.$ref);
    const { description: refDescription } = field;
    const own = isReference(field)
      ? field
      : { ...pick(field, keysOfMember), ...(refDescription && { refDescription }) };
    const $ref = createRefText('external', [definition.name ?? '']);
    return { ...own, id: field.id, type: 'reference', refType: 'external', $ref, ref: definition.id, refIdPath };
  };
  const collections = parts.collections?.map((entity) => withoutIdleCopies(mapFieldsBelow(entity, refer), origins));
  const definitions = parts.definitions?.map((definition) => mapFieldsBelow(refer(definition), refer));

  return {
    ...result,
    parts: { ...parts, collections, definitions },
    warnings: warnings?.filter(({ $ref }) => $ref === undefined || !resolved.has($ref)),
  };
};

/** Properties of a field that depend on its parent. All others were invented for a field that replaced a reference. */
const keysOfMember = [...nameKeys, ...fieldRoleKeys, 'displayName', 'required', 'primaryKey', 'isActivated'];

const withoutIdleCopies = (entity: Entity, origins: NonNullable<ReadResult['origins']>): Entity => {
  const { definitions } = entity;
  if (!definitions?.properties) return entity;

  const all = indexById(definitions.properties);
  const own = definitions.properties.filter(({ id }) => !Object.hasOwn(origins, id));
  const needed = new Set<TreeItem>([{ id: entity.id, properties: entity.properties }, ...own]);
  // The loop also visits the definitions that are added here.
  for (const item of needed) {
    for (const { refIdPath } of [item, ...findAllReferences(item).map(({ reference }) => reference)]) {
      const definition = all.get(refIdPath?.[2] ?? '');
      if (definition) needed.add(definition);
    }
  }
  const properties = definitions.properties.filter((definition) => needed.has(definition));
  return { ...entity, definitions: { ...definitions, properties } };
};
