import type { FakeRequest, FakeValue } from '../../common/channels/samples.ts';
import { parseJsonText } from '../../common/parseJson.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, mergeDeep, textOf } from '../../model/objects.ts';
import { resolveEntity } from '../jsonSchema/findDefinition.ts';
import { checkIsValidEntityData } from './checkDocument.ts';
import { generateValue } from './generateDocument.ts';
import type { Sampling } from './sampling.ts';

/**
 * Evaluates fake-data functions in a place where foreign code can run: `(request) =>
 * host.request('samples:evaluateFakes', request)`.
 */
export type EvaluateFakes = (request: FakeRequest) => Promise<readonly FakeValue[]>;

export interface SampleRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** An entity, a view or an edge. */
  readonly collection: TreeItem;
  readonly fakerLocalization?: string | undefined;
  /** When left out, fields get the values that they would have without fake data. */
  readonly evaluateFakes?: EvaluateFakes | undefined;
  /** The number among several documents of the entity. Each has other values, so that keys are unique. */
  readonly place?: number;
}

/**
 * A document that fits the entity. Values that only a database has are marker strings. Values from limits are the same
 * each time, while fake data and ids differ.
 */
export const getSampleDocument = async (request: SampleRequest): Promise<unknown> => {
  const root = resolveEntity(request.collection, request.model);

  return withFakes({ ...request, collection: root }, (sampling) => {
    const document = generateValue(root, sampling) ?? {};
    const fake = textOf(root.fakerFunction)?.trim() ? sampling.getFake(String(root.fakerFunction)) : undefined;
    if (fake === undefined || !checkIsValidEntityData({ ...request, data: fake })) return document;

    return isRecord(document) && isRecord(fake) ? mergeDeep(document, fake) : fake;
  });
};

/** A sample value for one field of the entity, or for its key, which is outside of the document. */
export const getSampleValue = (request: SampleRequest & { readonly field: TreeItem }): Promise<unknown> =>
  withFakes(request, (sampling) => generateValue(request.field, sampling));

/**
 * If there is fake data, the value is made twice: the first time collects the functions, so that one request evaluates
 * them all.
 */
const withFakes = async (request: SampleRequest, make: (sampling: Sampling) => unknown): Promise<unknown> => {
  const { target, model, collection: root, fakerLocalization, evaluateFakes, place = 0 } = request;
  const makeWith = (getFake: Sampling['getFake']) =>
    make({ target, model, root, place, getFake, spent: { fields: 0, letters: 0, steps: 0 } });
  const fakerFunctions: string[] = [];
  const withoutFakes = makeWith((code) => void fakerFunctions.push(code));
  if (fakerFunctions.length === 0 || !evaluateFakes) return withoutFakes;

  const answers = await evaluateFakes({ fakerLocalization, fakerFunctions });
  const byFunction = Map.groupBy(answers, (_answer, place) => fakerFunctions[place]);
  return makeWith((code) => parseJsonText(byFunction.get(code)?.shift()?.value));
};
