import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { ScriptKind, ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getKind, getLevels, hasSamples, listFormats } from '../../formats/scripts/kinds.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { ForwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { ScriptDialogRequest, ScriptOrder } from './scriptDialog.ts';

/** What the dialog holds while it is open. */
export interface ScriptForm extends ScriptDialogRequest {
  readonly level: ScriptLevel;
  readonly isUpdate: boolean;
  readonly additionalOptions: Readonly<Record<string, unknown>>;
  /** As it is typed. */
  readonly numberOfDocuments: string;
  readonly schemaDraftVersion?: JsonSchemaDraft;
  /** The changed ones among the options that hold the next time too. */
  readonly kept: Partial<ForwardEngineeringOptions>;
}

export const startForm = (target: TargetConfigs, request: ScriptDialogRequest): ScriptForm => {
  const kind = getKind({ target, ...request });

  return {
    ...request,
    format: request.format ?? listFormats(kind)[0]?.keyword,
    level: getLevels(kind)[0] ?? 'entity',
    isUpdate: false,
    additionalOptions: Object.fromEntries((kind.additionalOptions ?? []).map(({ id, value }) => [id, value])),
    numberOfDocuments: String(kind.numberOfDocumentsOptions?.value ?? 1),
    kept: {},
  };
};

export const asksForNumber = (target: TargetConfigs, form: ScriptForm): boolean => {
  const choice = { target, ...form };
  const { generateSamplesInBulk, numberOfDocumentsOptions } = getKind(choice);

  return hasSamples(choice, form.additionalOptions) && Boolean(generateSamplesInBulk || numberOfDocumentsOptions);
};

/** The samples in a script are all in memory at once. */
export const getNumberBounds = ({
  numberOfDocumentsOptions: { minValue = 1, maxValue = 10_000 } = {},
}: ScriptKind) => ({
  min: minValue,
  max: maxValue,
});

export const toOrder = ({
  target,
  model,
  form,
  ids,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly form: ScriptForm;
  readonly ids: ReadonlySet<Id> | undefined;
}): ScriptOrder => {
  const { kindKey, format, level, isUpdate, additionalOptions, schemaDraftVersion } = form;
  const numberOfDocuments = asksForNumber(target, form) ? Number(form.numberOfDocuments) : 1;

  return {
    choice: { kindKey, format, ids, options: { isUpdate, additionalOptions, schemaDraftVersion, numberOfDocuments } },
    layout: { level, generateDefinitions: ids?.has(model.definitions?.id ?? '') },
  };
};
