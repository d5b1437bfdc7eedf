import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { getConfigByKeyword } from '../../config/descriptors/search.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, ownValue } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { migrateJsonSchemaSpec } from './jsonSchemaDraft.ts';

// Some properties of a model, such as its draft of JSON Schema, decide how all its items are stored. Their descriptors
// name adapters.

interface ModelValue {
  readonly fieldKeyword: string;
  readonly value?: unknown;
}

/** Adapts the items of `model` to the properties of `ruling`. */
export const adaptModelByCurrentModelAdapters = ({ target, model }: ModelOfTarget, ruling: Model): Model =>
  target.dbLevelConfigJSON
    .flatMap(({ structure }) => structure.filter(({ adapters }) => adapters))
    .reduce(
      (adapted, { fieldKeyword = '' }) =>
        adaptToValue({ target, model: adapted }, { fieldKeyword, value: getProperty(ruling, fieldKeyword) }),
      model,
    );

/** Adapts the items of the model to a new value of such a property. The property itself isn't changed here. */
export const adaptToValue = ({ target, model }: ModelOfTarget, change: ModelValue): Model =>
  findAdapters({ target, model }, change).reduce(
    (adapted, adapt) => adapt({ target, model: adapted }, change.value),
    model,
  );

export const findAdapters = (
  { target, model }: ModelOfTarget,
  { fieldKeyword, value }: ModelValue,
): readonly Adapter[] => {
  const changed = { ...model, [fieldKeyword]: value };
  const { adapters = [] } = getConfigByKeyword(target.dbLevelConfigJSON, fieldKeyword) ?? {};

  return adapters
    .filter(({ dependency }) => checkDependency({ condition: dependency, item: changed, context: { model: changed } }))
    .flatMap(({ adapter }) => ownValue(modelAdapters, adapter) ?? []);
};

type Adapter = (source: ModelOfTarget, value: unknown) => Model;

/** The adapters, by the names that descriptors give them. */
const modelAdapters: Readonly<Record<string, Adapter>> = {
  migrateJsonSchemaSpec: (source, value) => migrateJsonSchemaSpec({ ...source, draft: value as JsonSchemaDraft }),
};
