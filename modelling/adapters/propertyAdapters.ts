import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { getConfigByKeyword } from '../../config/descriptors/search.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { migrateJsonSchemaSpec } from './jsonSchemaDraft.ts';

// Some properties of a model bind all its items, such as its draft of JSON Schema. Their descriptors name adapters.

interface ModelValue {
  readonly fieldKeyword: string;
  readonly value?: unknown;
}

/** The items of `model` as the properties of `ruling` want them. */
export const adaptModelByCurrentModelAdapters = ({ target, model }: ModelOfTarget, ruling: Model): Model =>
  target.dbLevelConfigJSON
    .flatMap(({ structure }) => structure.filter(({ adapters }) => adapters))
    .reduce(
      (adapted, { fieldKeyword = '' }) =>
        adaptToValue({ target, model: adapted }, { fieldKeyword, value: ruling[fieldKeyword] }),
      model,
    );

/** The items of the model as they have to be with this value. The property itself stays as it is. */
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

/** By the names that descriptors give them. */
const modelAdapters: Readonly<Record<string, Adapter>> = {
  migrateJsonSchemaSpec: (source, value) => migrateJsonSchemaSpec({ ...source, draft: value as JsonSchemaDraft }),
};
