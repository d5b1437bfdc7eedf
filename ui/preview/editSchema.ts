import { getTargetText } from '../../config/texts/getText.ts';
import { applySchemaEdit } from '../../formats/jsonSchema/applySchemaEdit.ts';
import { hasSchemaKeyword } from '../../formats/documents/isJsonSchema.ts';
import { findStructureFaults, type StructureFault } from '../../formats/jsonSchema/checkStructure.ts';
import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import { withoutLaterKeywords } from '../../formats/jsonSchema/laterKeywords.ts';
import { createLocator, parseText } from '../../formats/jsonSchema/parseText.ts';
import { restoreReferences } from '../../formats/jsonSchema/restoreReferences.ts';
import { toPlainValues } from '../../formats/jsonSchema/texts.ts';
import type { DefinitionsRender } from '../../formats/jsonSchema/writing.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { traceRename } from '../../modelling/lineage/traceEdits.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import { autoExpandEntities } from '../editing/diagramViews/fitBoxes.ts';
import { asPreviewOfValidator, readTypedValidator } from './typedValidator.ts';
import { selectWhatIsLeft } from '../editing/items/removeObjects.ts';
import { checkNamesOf } from '../editing/names/renameItem.ts';
import { startFrom } from '../store/followNamesAfterEdit.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { inLastStep, type Thunk } from '../store/store.ts';
import { type PreviewMessage, previewSchemaEdited } from './jsonPreview.ts';
import { findReadOnlyReason, getPreview, getSchema, type Preview } from './preview.ts';

/**
 * A person's stay in the editor. Each of their texts is applied to the model that they began with, so a field that is
 * cut, and pasted a moment later, still has its relationships. One undo takes the whole stay back.
 */
export interface Stay {
  models?: { readonly before: Model; readonly after: Model };
  /** Counts its texts: one that was overtaken while it was read is dropped. */
  texts?: number;
}

interface TypedSchema {
  readonly id: Id;
  readonly text: string;
  readonly stay?: Stay;
}

/** Makes the entity what the text says. A wrong text changes nothing, and is kept with what is wrong about it. */
export const onSchemaChanged = ({ id, text, stay = {} }: TypedSchema): Thunk<Promise<void>> =>
  async function onSchemaChangedAction(dispatch, getState) {
    const preview = getPreview(getState(), id);
    if (findReadOnlyReason(preview)) return;

    const turn = (stay.texts = (stay.texts ?? 0) + 1);
    const { schema, warnings, messages, isValidator } = await readSchema(text, preview);
    if (stay.texts !== turn || getState().mainModel.id !== preview.model.id) return;
    if (!schema) return void dispatch(previewSchemaEdited({ id, edit: { text, messages } }));

    const present = getState().mainModel;
    const before = stay.models?.after === present ? stay.models.before : present;
    const read = { ...(isValidator ? asPreviewOfValidator(preview) : preview), model: before };
    const edit = editEntityBySchema(read, schema, warnings);
    dispatch(before === present ? edit : inLastStep(edit));
    stay.models = { before, after: getState().mainModel };
  };

const readSchema = async (text: string, preview: Preview) => {
  const { target, mode } = preview;
  const title = getTargetText(
    target,
    mode === 'yaml' ? 'PREVIEW___YAML_SCHEMA_ERROR' : 'CENTRAL_PANE___JSON_SCHEMA_ERROR',
  );
  const parsed = await parseText(text, mode);
  if ('error' in parsed) return { messages: [{ title, context: parsed.error, place: parsed.place }] };

  const validator = await readTypedValidator(parsed.value, preview);
  if (validator) return { schema: validator, messages: [], isValidator: true };

  if (!hasSchemaKeyword(parsed.value)) {
    const context = getTargetText(target, 'PREVIEW___NO_SCHEMA');
    return { messages: [{ title, context, command: 'reverseEngineer:jsonDocument' }] };
  }

  // What the model itself has wrong must not stand in the way of an edit elsewhere.
  const describe = ({ errorMessage, namePath }: StructureFault): string => `${namePath} ${errorMessage}`;
  const known = new Set(findStructureFaults({ target, schema: getSchema(preview) }).map(describe));
  const warnings: string[] = parsed.hasComments ? [getTargetText(target, 'PREVIEW___COMMENTS')] : [];
  const schema = isRecord(parsed.value)
    ? withoutLaterKeywords(parsed.value, (warning) => void warnings.push(warning))
    : null;
  const faults = findStructureFaults({ target, schema }).filter((fault) => !known.has(describe(fault)));
  if (schema && faults.length === 0) return { schema, warnings, messages: [] };

  const locate = await createLocator(text);
  return {
    messages: faults.map(({ errorMessage, namePath }) => ({ title, context: errorMessage, place: locate(namePath) })),
  };
};

export const editEntityBySchema = (preview: Preview, typed: JsonSchema, warnings: readonly string[] = []): Thunk =>
  function editEntityBySchemaAction(dispatch, getState) {
    const { id, target, model, mode } = preview;
    const { openFile } = getState();
    const messages: PreviewMessage[] = [];
    const warn = (context: string) =>
      void messages.push({ title: getTargetText(target, 'PREVIEW___WARNING'), context, isWarning: true });
    warnings.forEach(warn);
    const write = (definitionsRender: DefinitionsRender): JsonSchema => {
      const schema = getSchema(preview, { removeIds: false, definitionsRender });
      return mode === 'yaml' ? (toPlainValues(schema) as JsonSchema) : schema;
    };
    const before = write('referenced');
    const edited =
      preview.definitionsRender === 'referenced'
        ? typed
        : restoreReferences({ shown: write(preview.definitionsRender), referenced: before, edited: typed, warn });
    const applied = applySchemaEdit({ target, model, collectionId: id, before, edited, warn });
    const { model: followed, paths } = followKeyTypes({ target, model: applied }, model);
    const changed = traceRenames(followed, { model, id, modelPath: openFile.path });

    dispatch(previewSchemaEdited({ id, ...(messages.length > 0 && { edit: { messages } }) }));
    if (changed === getState().mainModel) return;
    dispatch(startFrom(model));
    dispatch(modelReplaced({ model: changed }));
    dispatch(checkNamesOf('collection', [id]));
    dispatch(autoExpandEntities([id, ...paths.flatMap(([entityId = '']) => entityId)]));
    dispatch(selectWhatIsLeft);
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
