/*
 * Shows the options of a script order and reports each change to the owner of the form. Target,
 * form and model decide which groups appear. Values come from two places: some belong to the form
 * itself, others are lasting preferences, read from the store and overlaid with the form's pending
 * changes in kept. Nothing here writes to the store, so a cancelled dialog leaves the preferences
 * as they were.
 */
import { getJsonSchemaDraft, jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { fakerLocales } from '../../config/values/fakerLocales.ts';
import {
  getAdditionalOptions,
  getFileInfo,
  getKind,
  getLevels,
  hasSamples,
  isDocumentKind,
  isSchemaKind,
  listFormats,
} from '../../formats/scripts/kinds.ts';
import { listDefinitionsRenders, listQuotingTypes, listSchemaTypes } from '../frame/code/schemaChoices.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { forwardEngineeringOptions, type ForwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import { getTarget } from '../store/targets.ts';
import { LabelledChoice, levelTexts } from './controls.tsx';
import { generationOptionsDialog } from './generationOptionsDialog.ts';
import { asksForNumber, getNumberBounds, type ScriptForm } from './scriptForm.ts';

interface ScriptOptionsProps {
  readonly form: ScriptForm;
  /**
   * Takes only the changed fields. The owner merges them one level deep, so nested objects must be
   * passed whole.
   */
  readonly onChange: (changes: Partial<ScriptForm>) => void;
}

/** The side of the dialog: only what means something for this kind of script. */
export const ScriptOptions = (props: ScriptOptionsProps) => {
  const { form, onChange } = props;
  const dispatch = useWindowDispatch();
  const target = useWindowState(getTarget);
  const model = useWindowState(({ mainModel }) => mainModel);
  // The form carries the kindKey, the format and the level, so together with the target it is
  // enough for the checks below.
  const choice = { target, ...form };
  const kind = getKind(choice);

  // An additional option takes the form's value, else its default, and counts as on only if that
  // is exactly true: a choice of false beats a default of true. Whether samples have options is
  // asked with the current additional options, so ticking one can bring up or remove that group.
  // For a whole model the levels are passed as an empty list.
  return (
    <div className="modal-side script-options">
      <h3>{kind.name}</h3>
      <LabelledChoice
        label={getTargetText(target, 'CENTRAL_PANE___SCRIPT_FORMAT')}
        value={form.format}
        choices={listFormats(kind).map(({ keyword, name = keyword }) => [keyword, name])}
        onChange={(format) => onChange({ format })}
      />
      {kind.hasUpdateScript && (
        <LabelledChoice
          label={getTargetText(target, 'CENTRAL_PANE___SCRIPT_TYPE')}
          value={form.isUpdate ? 'update' : 'create'}
          choices={[
            ['create', getTargetText(target, 'MODAL_WINDOW___FE_SCRIPT_OPTION_CREATE')],
            ['update', getTargetText(target, 'MODAL_WINDOW___FE_SCRIPT_OPTION_UPDATE')],
          ]}
          onChange={(type) => onChange({ isUpdate: type === 'update' })}
        />
      )}
      {isSchemaKind(choice) && <SchemaOptions {...props} />}
      {(isSchemaKind(choice) || isDocumentKind(choice)) && <TextOptions {...props} />}
      {getAdditionalOptions(kind, form.level, model).map(({ id, name, value }) => (
        <Check
          key={id}
          label={name}
          value={(form.additionalOptions[id] ?? value) === true}
          onChange={(isOn) => onChange({ additionalOptions: { ...form.additionalOptions, [id]: isOn } })}
        />
      ))}
      {hasSamples(choice, form.additionalOptions) && <SampleOptions {...props} />}
      {Boolean(kind.scriptGenerationOptions?.length) && (
        <button type="button" className="button" onClick={() => dispatch(openDialog(generationOptionsDialog, form))}>
          {getTargetText(target, 'FE_SCRIPT_GENERATION_OPTIONS___OPEN_MODAL')}
        </button>
      )}
      <FileOptions {...props} levels={form.isWholeModel ? [] : getLevels(kind)} />
    </div>
  );
};

/**
 * Puts a changed preference on top of the earlier pending ones. Passing the change alone would
 * drop those, as the form's merge replaces kept as a whole.
 */
const changeKept = ({ form, onChange }: ScriptOptionsProps, changes: Partial<ForwardEngineeringOptions>) =>
  onChange({ kept: { ...form.kept, ...changes } });

/**
 * The later spread wins: with a stored quotingType of 'a' and a pending one of 'b', the result has
 * 'b', while the store keeps 'a'. It calls a hook, so components must call it unconditionally.
 */
const useKept = ({ form }: ScriptOptionsProps) => ({ ...useWindowState(forwardEngineeringOptions.get), ...form.kept });

/**
 * Schema type and definitions are preferences and go to kept. The draft is offered for one kind
 * only and is written to the form itself, so it is not among the preferences that the dialog
 * saves.
 */
const SchemaOptions = (props: ScriptOptionsProps) => {
  const target = useWindowState(getTarget);
  const modelDraft = useWindowState(({ mainModel }) => getJsonSchemaDraft({ target, model: mainModel }));
  // The model's draft counts only if neither the store nor kept has one. Below, the form's own
  // draft comes before all of these.
  const { schemaType, definitionRender, schemaDraftVersion = modelDraft } = useKept(props);

  return (
    <>
      <LabelledChoice
        label={getTargetText(target, 'SCRIPTS___SCHEMA_TYPE')}
        value={schemaType}
        choices={listSchemaTypes(target)}
        onChange={(value) => changeKept(props, { schemaType: value })}
      />
      <LabelledChoice
        label={getTargetText(target, 'DOCUMENTATION___DEFINITIONS')}
        value={definitionRender}
        choices={listDefinitionsRenders(target)}
        onChange={(value) => changeKept(props, { definitionRender: value })}
      />
      {props.form.kindKey === 'JSON Schema' && (
        <LabelledChoice
          label={getTargetText(target, 'SCRIPTS___SCHEMA_DRAFT')}
          value={props.form.schemaDraftVersion ?? schemaDraftVersion}
          choices={jsonSchemaDrafts.map((draft) => [draft, draft] as const)}
          onChange={(value) => props.onChange({ schemaDraftVersion: value })}
        />
      )}
    </>
  );
};

/**
 * Options for generated samples: how many, where a number is asked for, and the locale of the
 * generated values. The number belongs to this order, the locale is a preference.
 */
const SampleOptions = (props: ScriptOptionsProps) => {
  const { form, onChange } = props;
  const target = useWindowState(getTarget);
  // Only changes the label: a number of documents, or a number per entity where the samples are
  // part of a script.
  const areFiles = isDocumentKind({ target, ...form });

  // The number stays the text that was typed, so the field can be empty for a moment. The call of
  // useKept below stands outside the condition, because a hook may not be skipped between renders.
  return (
    <>
      {asksForNumber(target, form) && (
        <label className="script-option">
          <span>
            {getTargetText(
              target,
              areFiles ? 'MODAL_WINDOW___NUMBER_OF_DOCS' : 'MODAL_WINDOW___NUMBER_OF_DOCS_PER_ENTITY',
            )}
          </span>
          <input
            type="number"
            className="input"
            required
            {...getNumberBounds(getKind({ target, ...form }))}
            value={form.numberOfDocuments}
            onChange={(event) => onChange({ numberOfDocuments: event.target.value })}
          />
        </label>
      )}
      <LabelledChoice
        label={getTargetText(target, 'MODAL_WINDOW___FAKER_LOCALIZATION')}
        value={useKept(props).fakerLocalization}
        choices={fakerLocales.map((locale) => [locale, locale] as const)}
        onChange={(value) => changeKept(props, { fakerLocalization: value })}
      />
    </>
  );
};

/** How JSON and YAML write their values. */
const TextOptions = (props: ScriptOptionsProps) => {
  const target = useWindowState(getTarget);
  const { quotingType, jsonDataType } = useKept(props);
  const choice = { target, ...props.form };
  // The file extension decides, not the kind: a schema and a document written as YAML both get the
  // quoting choice.
  if (getFileInfo(choice).extension === 'yaml') {
    return (
      <LabelledChoice
        label={getTargetText(target, 'MODAL_WINDOW___FE_YAML_QUOTING_TYPE')}
        value={quotingType}
        choices={listQuotingTypes(target)}
        onChange={(value) => changeKept(props, { quotingType: value })}
      />
    );
  }

  // A JSON schema has no option here, and a JSON document has one only if the target has the
  // feature switched on. When a condition is false, React renders nothing for it.
  return (
    isDocumentKind(choice) &&
    checkFeature(target, 'forwardEngineering.jsonData.enableBson') && (
      <LabelledChoice
        label={getTargetText(target, 'MODAL_WINDOW___FE_JSON_DATA_TYPE')}
        value={jsonDataType}
        choices={[
          ['json', getTargetText(target, 'MODAL_WINDOW___FE_JSON_DATA_TYPE_JSON')],
          ['bson', getTargetText(target, 'MODAL_WINDOW___FE_JSON_DATA_TYPE_BSON')],
        ]}
        onChange={(value) => changeKept(props, { jsonDataType: value })}
      />
    )
  );
};

/**
 * How the result is divided into files. The level belongs to the form; the two checks below it are
 * preferences and go to kept.
 */
const FileOptions = (props: ScriptOptionsProps & { readonly levels: readonly ScriptLevel[] }) => {
  const { form, levels, onChange } = props;
  const target = useWindowState(getTarget);
  const { useStructuredPath, skipUndefinedLevel } = useKept(props);

  // Skipping the undefined level is offered for one file per entity only. Its value stays in the
  // preferences while the check is hidden, and it shows again when the level is switched back.
  return (
    <>
      <h3>{getTargetText(target, 'SCRIPTS___FILES')}</h3>
      <LabelledChoice
        label={getTargetText(target, 'FE_LEVEL_SELECTOR_TITLE')}
        value={form.level}
        choices={levels.map((level) => [level, getTargetText(target, levelTexts[level])] as const)}
        onChange={(level) => onChange({ level })}
      />
      <Check
        label={getTargetText(target, 'MODAL_WINDOW___STRUCTURED_PATH')}
        value={useStructuredPath}
        onChange={(isOn) => changeKept(props, { useStructuredPath: isOn })}
      />
      {form.level === 'entity' && (
        <Check
          label={getTargetText(target, 'MODAL_WINDOW___SKIP_UNDEFINED_LEVEL')}
          value={skipUndefinedLevel}
          onChange={(isOn) => changeKept(props, { skipUndefinedLevel: isOn })}
        />
      )}
    </>
  );
};
