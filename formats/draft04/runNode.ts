/*
 * Walks down a schema and a value together. `run` first follows references, then checks the type,
 * then applies the checks for the keywords that the node has. Those checks call the `run` of their
 * evaluation for the nodes below, which makes the walk recursive.
 */
import { isRecord } from '../../model/objects.ts';
import { resolveAddress } from './addresses.ts';
import { apparentType, checkType } from './apparentType.ts';
import type { Errors, Evaluation } from './evaluation.ts';
import {
  arrayChecks,
  checkMembers,
  generalChecks,
  numberChecks,
  objectChecks,
  stringChecks,
  type Checks,
} from './keywords.ts';

const mostReferences = 10;

/** Checks a value against a node of a schema, and all nodes below it. */
export const run = (start: Evaluation): Errors => {
  const { registry, instanceContext } = start;
  let { schema, resolutionScope } = start;
  for (let count = 1; typeof schema['$ref'] === 'string'; count++) {
    // The new address also replaces the schema path, so errors behind a reference name the place
    // it leads to.
    resolutionScope = resolveAddress(registry.getBase(schema) ?? resolutionScope, schema['$ref']);
    const found = registry.get(resolutionScope);
    if (!found) return [{ instanceContext: '#/', desc: `schema not available: ${resolutionScope}` }];
    // Nine references in a row are followed; the tenth ends the walk with an error.
    if (count === mostReferences) return describeLoop(instanceContext);
    schema = found;
  }

  const evaluation = { ...start, schema, resolutionScope };
  const typeErrors = checkType(evaluation);
  // A wrong type hides the errors of the other keywords.
  return typeErrors.length > 0 ? typeErrors : [...apply(generalChecks, evaluation), ...checkByType(evaluation)];
};

export const describeLoop = (instanceContext: string): Errors => [
  {
    instanceContext,
    constraintName: '$ref',
    desc: `maximum nested $ref depth of ${mostReferences} exceeded; possible $ref loop`,
  },
];

const checkByType = (evaluation: Evaluation): Errors => {
  const { inst } = evaluation;
  if (Array.isArray(inst)) return apply(arrayChecks, { ...evaluation, inst });
  if (typeof inst === 'number') return apply(numberChecks, { ...evaluation, inst });
  if (isRecord(inst))
    return [...apply(objectChecks, { ...evaluation, inst }), ...checkMembers({ ...evaluation, inst })];
  // Texts that stand for another type, such as `$__oid_5f`, skip the checks for strings.
  return typeof inst === 'string' && apparentType(inst) === 'string'
    ? apply(stringChecks, { ...evaluation, inst })
    : [];
};

const apply = <Instance>(checks: Checks<Instance>, evaluation: Evaluation<Instance>): Errors =>
  Object.entries(checks).flatMap(([keyword, check]) =>
    Object.hasOwn(evaluation.schema, keyword) ? check(evaluation) : [],
  );
