import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
import parse from 'semver/functions/parse.js';
import type { LogRecord } from '../../../common/channels/log.ts';
import { toPlainError } from '../../../common/messages/plainError.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Model } from '../../../model/model.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { hasPipelines } from '../../mongoDb/pipeline/updateView.ts';
import { completeDerivedObjects } from '../derivedObjects.ts';
import { fixInvalidDependencies } from './dependencies.ts';
import {
  fixCompositeKeyReferences,
  removeCompositeKeysAndPrimaryKeyFromDefinitions,
  setDynamoDbKeys,
  setRdbmEntityCompositeKeys,
} from './keys.ts';
import { fixMarkLogicContainerLevelKeys, hasOldMarkLogicKeys } from './markLogic.ts';
import { cleanReferencesInPolyglotDefinitions, fixRefType } from './polyglotReferences.ts';
import {
  adaptRelationshipComplexCustomProperties,
  fixRelationshipProperties,
  removeOldLines,
} from './relationships.ts';
import { removeStoredMarks } from './storedMarks.ts';
import { listTimeSeriesOptions } from './timeSeries.ts';
import { findTableOptions, transformTableOptionsFromStringToObject } from './tableOptions.ts';

interface OpenedFile extends ModelOfTarget {
  /** The version of the application that wrote the file, if it says so. */
  readonly applicationVersion: string | undefined;
}

export type Log = (record: LogRecord) => void;

/**
 * Converts the forms of older versions into those of this one. If a fix-up fails, it is logged, and the others
 * continue.
 */
export const adaptModel = (file: OpenedFile, log?: Log): Model =>
  fixUps.reduce((model, [adapt, applies]) => {
    if (!applies({ ...file, model })) return model;
    const { name } = adapt;
    log?.({ kind: 'info', title: `Applying adapter ${name}` });
    try {
      const adapted = adapt(model, file.target);
      log?.({ kind: 'info', title: `Adapter ${name} applied. Model changed by adapter: ${adapted !== model}` });
      return adapted;
    } catch (error) {
      log?.({ kind: 'error', title: `[ERROR] AdapterError: ${name} internal error`, data: toPlainError(error) });
      return model;
    }
  }, file.model);

/** Returns the same model if there is nothing to do. */
type FixUp = (model: Model, target: TargetConfigs) => Model;

/** The version that this application had at first, before it continued its predecessors' numbers. */
const firstName = '0.1.0';
const lastPredecessor = '6.2.2';

/**
 * Whether old forms that could also be a person's wish today are to be converted. This application never wrote them.
 */
const isModelOld = ({ applicationVersion }: OpenedFile): boolean => {
  const version = parse(applicationVersion);
  return !version || (!gt(version, lastPredecessor) && version.version !== firstName);
};

/** Most old forms can be recognized, whoever wrote the file. Content comes first, then the links between it. */
const fixUps: readonly (readonly [FixUp, applies: (file: OpenedFile) => boolean])[] = [
  [fixInvalidDependencies, () => true],
  [completeDerivedObjects, isModelOld],
  [fixRefType, ({ model }) => Boolean(model.vodaravoDefinitions?.properties?.length)],
  [cleanReferencesInPolyglotDefinitions, ({ model }) => Boolean(model.vodaravoDefinitions?.properties?.length)],
  [fixMarkLogicContainerLevelKeys, hasOldMarkLogicKeys],
  [transformTableOptionsFromStringToObject, ({ target }) => findTableOptions(target) !== undefined],
  [removeStoredMarks, ({ target }) => hasPipelines(target)],
  [listTimeSeriesOptions, ({ model }) => model.appTarget === 'MONGODB'],
  [setDynamoDbKeys, ({ model }) => model.appTarget === 'DYNAMODB'],
  [removeCompositeKeysAndPrimaryKeyFromDefinitions, isModelOld],
  [setRdbmEntityCompositeKeys, isModelOld],
  [fixCompositeKeyReferences, isModelOld],
  [fixRelationshipProperties, isModelOld],
  [removeOldLines, ({ applicationVersion }) => !coerce(applicationVersion)],
  [
    adaptRelationshipComplexCustomProperties,
    ({ target }) =>
      checkFeature(target, 'relationships.connectOnEntityLevel') &&
      checkFeature(target, 'relationships.connectOnFieldLevel'),
  ],
];
