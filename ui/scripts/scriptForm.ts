/*
 * Holds the rules behind the script dialog, apart from its view. A form starts from the request
 * and the defaults of its kind, and in the end becomes the order that the writing takes. No state
 * is kept here: the caller holds the form and passes it in with the target and the model. The ids
 * of the chosen nodes travel beside the form and tie the tree to the order.
 */
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { ScriptKind, ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import {
  commentsDeactivated,
  getKind,
  getLevels,
  hasSamples,
  isDocumentKind,
  isSchemaKind,
  listFormats,
  type KindChoice,
} from '../../formats/scripts/kinds.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';
import { convertModelToTree, getChildrenCountLabel } from '../frame/checkTree/modelNodes.ts';
import type { ForwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { ScriptDialogRequest, ScriptOrder } from './scriptOrder.ts';

/** What the dialog holds while it is open. */
export interface ScriptForm extends ScriptDialogRequest {
  readonly level: ScriptLevel;
  readonly isUpdate: boolean;
  readonly additionalOptions: Readonly<Record<string, unknown>>;
  /** The number as it is typed. */
  readonly numberOfDocuments: string;
  readonly schemaDraftVersion?: JsonSchemaDraft;
  /** The changed ones among the options that hold the next time too. */
  readonly kept: Partial<ForwardEngineeringOptions>;
}

/**
 * A format in the request wins over the first one that the kind lists. The level is the first that
 * the kind has, and each additional option starts with its own default.
 */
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

/**
 * The choice must make samples and the kind must have a use for the number. The answer depends on
 * the additional options, so it can change while the form is being filled in.
 */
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
  // A number typed earlier has no effect once the form stops asking for it: '25' gives 25 while it
  // is asked for, and 1 otherwise.
  const numberOfDocuments = asksForNumber(target, form) ? Number(form.numberOfDocuments) : 1;

  // Definitions are generated when their id is among the chosen ones. Without a set of ids,
  // generateDefinitions is undefined rather than false.
  return {
    choice: { kindKey, format, ids, options: { isUpdate, additionalOptions, schemaDraftVersion, numberOfDocuments } },
    layout: { level, generateDefinitions: ids?.has(model.definitions?.id ?? '') },
  };
};

/** What can be chosen. Edges make schemas and samples only; the model's definitions make one schema together. */
export const getNodes = (choice: KindChoice, model: Model): readonly CheckNode[] => {
  const { target } = choice;
  const { definitions } = model;
  const nodes = convertModelToTree({
    target,
    model,
    disableDeactivatedViews: true,
    withViews: getKind(choice).views !== false && checkFeature(target, 'views.enabled'),
    withGraphConnections: isSchemaKind(choice) || isDocumentKind(choice),
    withDiagramViews: true,
    disableDeactivatedItems: !commentsDeactivated(choice, model),
  });
  // Other kinds, and models whose definitions have no properties, get the tree as it is.
  if (!isSchemaKind(choice) || !definitions?.properties?.length) return nodes;

  // The node carries the id of the definitions, which toOrder looks for among the chosen ids.
  const node = { id: definitions.id, name: getTargetText(target, 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS') };
  // The label is made from the root as it was, so the added node is not counted among its
  // children. The roots are copied, not changed.
  return nodes.map((root) => ({
    ...root,
    note: root.note ?? getChildrenCountLabel(target, root),
    children: [...(root.children ?? []), node],
  }));
};
