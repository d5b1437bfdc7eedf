import { getTargetText } from '../../config/texts/getText.ts';
import { applySchemaEdit } from '../../formats/jsonSchema/applySchemaEdit.ts';
import { hasSchemaKeyword } from '../../formats/documents/isJsonSchema.ts';
import { copyIds } from '../../formats/jsonSchema/copyIds.ts';
import { findStructureFaults, type StructureFault } from '../../formats/jsonSchema/checkStructure.ts';
import { type JsonSchema, mapJsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { withoutLaterKeywords } from '../../formats/jsonSchema/laterKeywords.ts';
import { createLocator, parseText } from '../../formats/jsonSchema/parseText.ts';
import type { UnknownKey } from '../../formats/jsonSchema/readSchema.ts';
import { restoreReferences } from '../../formats/jsonSchema/restoreReferences.ts';
import { toPlainValues } from '../../formats/jsonSchema/texts.ts';
import type { DefinitionsRender, SchemaOptions } from '../../formats/jsonSchema/writing.ts';
import { withSpelledDefault } from '../../formats/sql/spellDefault.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, withChanges } from '../../model/objects.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { findFieldById, indexFields } from '../../modelling/fieldIndex.ts';
import { hasDefaultsOfColumns } from '../../modelling/fieldTypes/defaultValues.ts';
import { traceRename } from '../../modelling/lineage/traceEdits.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import type { PreviewMessage } from './jsonPreview.ts';
import { getSchema, type Preview } from './preview.ts';
import { asPreviewOfValidator, readTypedValidator } from './typedValidator.ts';

type TypedSchema =
  | { readonly faults: readonly PreviewMessage[] }
  | {
      readonly edit: Edit;
      readonly notes: readonly PreviewMessage[];
    };

interface Typing {
  /** Where the model is stored. */
  readonly modelPath?: string | undefined;
  /** The text before this one, as it was read. */
  readonly last?: JsonSchema | undefined;
}

/** What a text makes of the model that it was typed on, or what is wrong with it. */
export const readTypedSchema = async (text: string, preview: Preview, typing: Typing): Promise<TypedSchema> => {
  const read = await readSchema(text, preview);
  if ('faults' in read) return read;

  const { schema, seen, warnings } = read;
  const edit = readEdit(seen, schema, typing);
  if (edit.unknownKeys.length > 0)
    return { faults: await describeUnknownKeys(edit.unknownKeys, { preview, schema, text }) };
  return {
    edit,
    notes: [...warnings, ...edit.warnings].map((context) => ({
      title: getTargetText(preview.target, 'PREVIEW___WARNING'),
      context,
      isWarning: true,
    })),
  };
};

type ReadSchema =
  | { readonly faults: readonly PreviewMessage[] }
  | {
      readonly schema: JsonSchema;
      /** The form of the schema that the text is an edit of. */
      readonly seen: Preview;
      readonly warnings: readonly string[];
    };

const readSchema = async (text: string, preview: Preview): Promise<ReadSchema> => {
  const { target, model, mode } = preview;
  const title = getSchemaErrorTitle(preview);
  const parsed = await parseText(text, mode);
  if ('error' in parsed) return { faults: [{ title, context: parsed.error, place: parsed.place }] };

  const validator = await readTypedValidator(parsed.value, preview);
  if (validator) return { schema: validator, seen: asPreviewOfValidator(preview), warnings: [] };

  if (!hasSchemaKeyword(parsed.value)) {
    const context = getTargetText(target, 'PREVIEW___NO_SCHEMA');
    return { faults: [{ title, context, command: 'reverseEngineer:jsonDocument' }] };
  }

  // What the model itself has wrong must not stand in the way of an edit, such as another name for the field that has it.
  const describe = ({ errorMessage, namePath, mistake }: StructureFault): string =>
    mistake ?? `${namePath} ${errorMessage}`;
  const shown = getSchema(preview);
  const known = new Set(findStructureFaults({ target, model, schema: shown }).map(describe));
  const ownKeywords = new Set<string>();
  mapJsonSchema(shown, (node) => {
    for (const keyword of Object.keys(node)) ownKeywords.add(keyword);
    return node;
  });
  const warnings: string[] = parsed.hasComments ? [getTargetText(target, 'PREVIEW___COMMENTS')] : [];
  const schema = isRecord(parsed.value)
    ? withoutLaterKeywords(parsed.value, (warning) => void warnings.push(warning))
    : null;
  const faults = findStructureFaults({ target, model, schema, ownKeywords }).filter(
    (fault) => !known.has(describe(fault)),
  );
  if (schema && faults.length === 0) return { schema, seen: preview, warnings };

  const locate = await createLocator(text);
  return {
    faults: faults.map(({ errorMessage, namePath }) => ({ title, context: errorMessage, place: locate(namePath) })),
  };
};

interface TypedKeys {
  readonly preview: Preview;
  readonly schema: JsonSchema;
  readonly text: string;
}

const describeUnknownKeys = async (
  unknownKeys: readonly UnknownKey[],
  { preview, schema, text }: TypedKeys,
): Promise<readonly PreviewMessage[]> => {
  if (unknownKeys.length === 0) return [];

  const locate = await createLocator(text);
  const find = (value: unknown, name: string, path: string): string | undefined => {
    if (!isRecord(value) && !Array.isArray(value)) return undefined;
    if (isRecord(value) && value['name'] === name) return `${path}/name`;
    for (const [key, part] of Object.entries(value)) {
      const found = key === 'properties' ? undefined : find(part, name, `${path}/${key}`);
      if (found) return found;
    }
    return undefined;
  };
  return unknownKeys.map(({ field, text: context }) => ({
    title: getSchemaErrorTitle(preview),
    context,
    place: locate(find(schema, field, '') ?? ''),
  }));
};

const getSchemaErrorTitle = ({ target, mode }: Preview): string =>
  getTargetText(target, mode === 'yaml' ? 'PREVIEW___YAML_SCHEMA_ERROR' : 'CENTRAL_PANE___JSON_SCHEMA_ERROR');

export interface Edit {
  /** The text with the ids of what it describes. */
  readonly typed: JsonSchema;
  readonly former: Model;
  readonly model: Model;
  /** The fields that follow a key which has got another type. */
  readonly followers: readonly IdPath[];
  readonly warnings: readonly string[];
  /** Names of fields in keys that aren't there. Then the model stays as it was. */
  readonly unknownKeys: readonly UnknownKey[];
}

export const readEdit = (preview: Preview, typed: JsonSchema, { modelPath, last }: Typing = {}): Edit => {
  const { id, target, model, mode, definitionsRender } = preview;
  const warnings: string[] = [];
  const warn = (warning: string) => void warnings.push(warning);
  const write = (options: SchemaOptions): JsonSchema => {
    const schema = getSchema(preview, options);
    return mode === 'yaml' ? (toPlainValues(schema) as JsonSchema) : schema;
  };
  const writeWithIds = (render: DefinitionsRender) => write({ removeIds: false, definitionsRender: render });
  const before = writeWithIds('referenced');
  const shown = definitionsRender === 'referenced' ? before : writeWithIds(definitionsRender);
  const identified = copyIds({ before: shown, shown: write({}), edited: typed, last });
  const edited =
    shown === before ? identified : restoreReferences({ shown, referenced: before, edited: identified, warn });
  const unknownKeys: UnknownKey[] = [];
  const onUnknownKey = (key: UnknownKey) => void unknownKeys.push(key);
  const applied = applySchemaEdit({ target, model, collectionId: id, before, edited, warn, onUnknownKey });
  const { model: followed, paths } = followKeyTypes(
    { target, model: spellDefaults({ target, model: applied }, model) },
    model,
  );
  return {
    former: model,
    typed: identified,
    model: traceRenames(followed, { model, id, modelPath }),
    followers: paths,
    warnings,
    unknownKeys,
  };
};

/** A schema has an empty text without the quotes of SQL, and a person may type others with them. */
const spellDefaults = ({ target, model }: ModelOfTarget, before: Model): Model => {
  if (!hasDefaultsOfColumns(target)) return model;
  const known = indexById(before.collections);
  const spell = (entity: Entity): Entity => {
    const former = known.get(entity.id);
    if (former === entity) return entity;
    return mapFieldsBelow(entity, (field) => {
      if (field.default === (former && findFieldById(former, field.id)?.default)) return field;
      return field.default === '' ? { ...field, default: "''" } : withSpelledDefault(target, field);
    });
  };
  return withChanges(model, { ...(model.collections && { collections: mapList(model.collections, spell) }) });
};

interface Renaming {
  readonly model: Model;
  readonly id: Id;
  readonly modelPath: string | undefined;
}

/** Notes in the lineage of fields that they were renamed, as it is done when they are renamed elsewhere. */
const traceRenames = (edited: Model, { model, id, modelPath }: Renaming): Model => {
  const [before, after] = [model, edited].map(({ collections }) => indexById(collections).get(id));
  if (!before || !after || before === after) return edited;

  const known = indexFields(before);
  const renamed = [...indexFields(after).values()].flatMap(({ field, path }) => {
    const old = known.get(field.id)?.field;
    return old && (old.name !== field.name || old.code !== field.code) ? [path] : [];
  });
  return renamed.length > 0 ? traceRename(edited, { category: 'field', paths: renamed }, modelPath) : edited;
};
