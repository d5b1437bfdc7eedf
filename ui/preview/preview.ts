import { rememberLast } from '../../common/memoize.ts';
import { getJsonSchemaDraft, hasOwnDraft, type JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import { showsForeignContent } from '../../formats/jsonSchema/applySchemaEdit.ts';
import { resolveEntity } from '../../formats/jsonSchema/findDefinition.ts';
import type { JsonSchema } from '../../formats/jsonSchema/jsonSchema.ts';
import type { TextMode } from '../../formats/jsonSchema/parseText.ts';
import { type QuotingType, toJsonText, toYaml } from '../../formats/jsonSchema/texts.ts';
import { convertEntityToJsonSchema, type SchemaOptions } from '../../formats/jsonSchema/writeSchema.ts';
import { getIgnoredOptions } from '../../formats/scripts/generationOptions.ts';
import { getKindOfContent } from '../../formats/scripts/kinds.ts';
import { withoutComments } from '../../formats/scripts/prepareModel.ts';
import { filterEntity } from '../../formats/writing/deactivated.ts';
import type { TreeItem } from '../../model/field.ts';
import { getEntityForForwardEngineering } from '../../model/forwardEngineering.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { sortPrimaryKeys } from '../../modelling/keys/sortPrimaryKeys.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { previewChosen } from './jsonPreview.ts';
import { unappliedSchemas } from './unappliedSchemas.ts';

/** What the preview of one item is made of. */
export interface Preview extends Required<
  Pick<SchemaOptions, 'schemaType' | 'definitionsRender' | 'schemaDraftVersion'>
> {
  readonly id: Id;
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly mode: TextMode;
  readonly quotingType: QuotingType;
  readonly fakerLocalization: string;
  readonly sortsKeys: boolean;
  readonly isLocked: boolean;
  /** The target's scripts have no comments, and so has this. */
  readonly ignoresComments: boolean;
}

export const getPreview = (state: WindowState, id: Id): Preview => {
  const { mainModel: model, jsonPreview, options, readOnlyMode } = state;
  const { schemaType, definitionRender, schemaDraftVersion, quotingType, fakerLocalization } =
    forwardEngineeringOptions.get(state);
  const target = getTarget(state);
  const modelDraft = getJsonSchemaDraft({ target, model });

  return {
    id,
    target,
    model,
    mode: jsonPreview.mode,
    schemaType,
    definitionsRender: definitionRender,
    schemaDraftVersion:
      jsonPreview.schemaDraftVersion ?? (hasOwnDraft(model) ? modelDraft : (schemaDraftVersion ?? modelDraft)),
    quotingType: jsonPreview.quotingType ?? quotingType,
    fakerLocalization,
    sortsKeys: options.general.sortPrimaryKeysToTop,
    isLocked: readOnlyMode !== undefined,
    ignoresComments: getIgnoredOptions(
      getKindOfContent({ target, kindKey: 'JSON Schema' }),
      state.targetOptions[model.appTarget]?.scriptGenerationOptions,
    ).some(({ keyword }) => keyword === 'comments'),
  };
};

/** The item as scripts have it: without what is deactivated, and with its keys first if the options say so. */
export const getShownItem = ({ id, target, model, sortsKeys }: Preview): TreeItem =>
  prepareItem(id, target, model, sortsKeys);

const prepareItem = rememberLast((id: Id, target: TargetConfigs, model: Model, sortsKeys: boolean): TreeItem => {
  const { entity = { id } } = getEntityForForwardEngineering({ id, model });
  const collection = filterEntity(target, resolveEntity(entity, model)).filtered;

  return sortsKeys ? sortPrimaryKeys({ target, model, collection }) : collection;
});

export const getSchema = (preview: Preview, options: SchemaOptions = {}): JsonSchema => {
  const collection = getShownItem(preview);
  return convertEntityToJsonSchema({
    ...preview,
    collection,
    ...(preview.ignoresComments && { collection: withoutComments(collection), model: shorten(preview.model) }),
    removeIds: preview.schemaType !== 'extended',
    ...options,
  });
};

const shorten = ({ definitions, externalDefinitions, ...model }: Model): Model => ({
  ...model,
  ...(definitions && { definitions: withoutComments(definitions) }),
  ...(externalDefinitions && { externalDefinitions: withoutComments(externalDefinitions) }),
});

export const writeText = async (value: unknown, { mode, quotingType }: Preview): Promise<string> =>
  mode === 'yaml' ? toYaml(value, quotingType) : toJsonText(value);

/** Why an edit of the schema wouldn't reach the model. Nothing when it would. */
export const findReadOnlyReason = ({ id, model, schemaType, isLocked }: Preview): TextKey | undefined => {
  const entity = indexById(model.collections).get(id);
  if (!entity || isLocked || showsForeignContent(entity)) return 'PREVIEW___READ_ONLY';

  return schemaType === 'standard' ? 'PREVIEW___READ_ONLY_STANDARD' : undefined;
};

export type SchemaChoices = Partial<Pick<Preview, 'mode' | 'schemaType' | 'definitionsRender' | 'quotingType'>> & {
  readonly schemaDraftVersion?: JsonSchemaDraft;
};

/** Shows schemas in another form. Typed ones that the model hasn't taken would be lost, so the person is asked. */
export const switchJsonSchema = (choices: SchemaChoices): Thunk<Promise<void>> =>
  async function switchJsonSchemaAction(dispatch, getState) {
    const { mode, schemaType, definitionsRender, schemaDraftVersion, quotingType } = choices;
    const { mayBeThere, mayClose } = unappliedSchemas;
    if (mayBeThere(getState()) && !(await dispatch(mayClose))) return;

    dispatch(
      previewChosen({
        schemaEdits: {},
        ...(mode && { mode }),
        ...(schemaDraftVersion && { schemaDraftVersion }),
        ...(quotingType && { quotingType }),
      }),
    );
    const kept = {
      ...(schemaType && { schemaType }),
      ...(definitionsRender && { definitionRender: definitionsRender }),
      ...(schemaDraftVersion && !hasOwnDraft(getState().mainModel) && { schemaDraftVersion }),
    };
    if (Object.keys(kept).length > 0) dispatch(forwardEngineeringOptions.change(kept));
  };
