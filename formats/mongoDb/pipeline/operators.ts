/*
 * Tells which type a computed field has, going by the first operator of its expression.
 * `getResultType` handles `$literal` by the value itself, then asks whether the operator hands on
 * an operand's type, and only then looks up a fixed type by name. The caller supplies
 * `readOperand`, so that links in an operand are resolved against the fields in reach at that
 * place.
 */
import { getDigits } from '../../../common/bson/longNumbers.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord } from '../../../model/objects.ts';
import { getContent, type Stage } from './shape.ts';

/** The type of an operator's result, or a text if it can't be told. */
export const getResultType = (expression: Stage, readOperand: (operand: unknown) => Field, model: Model): string => {
  const [operator = '', operand] = Object.entries(expression)[0] ?? [];
  if (operator === '$literal') return getTypeOfValue(operand);

  const [first, second] = [operand].flat();
  // `$cond` comes as a record or as a list, and its type is that of the branch for a true
  // condition. In `{ $cond: ['$paid', '$at', null] }` that is the second item, so the result has
  // the type of `$at`. The other operators in `passingOn` go by their first operand.
  const passed = operator === '$cond' ? (isRecord(operand) ? operand['then'] : second) : first;
  const type = passingOn.has(operator) ? getContent(model, readOperand(passed))?.type : resultTypes.get(operator);
  return type && type !== 'multiple' ? type : 'string';
};

const getTypeOfValue = (value: unknown): string => {
  if (value === null || value === undefined) return 'null';
  if (typeof value === 'object') return Array.isArray(value) ? 'array' : 'document';
  // A value from which `getDigits` gets digits counts as a number, although `typeof` may say
  // otherwise.
  return typeof value === 'number' || getDigits(value) !== undefined ? 'numeric' : typeof value;
};

const operators = (names: string): readonly string[] => names.split(/\s+/).map((name) => `$${name}`);

const passingOn = new Set(operators('first last min max ifNull cond'));

const resultTypes = new Map(
  Object.entries({
    numeric: `abs add avg ceil cmp count dateDiff denseRank documentNumber rank dayOfMonth dayOfWeek dayOfYear divide exp floor hour indexOfArray
      indexOfCP isoWeek ln log log10 millisecond minute mod month multiply pow rand round second size sqrt stdDevPop
      stdDevSamp strLenBytes strLenCP subtract sum toDecimal toDouble toInt toLong trunc week year`,
    boolean: `allElementsTrue and anyElementTrue eq gt gte in isArray isNumber lt lte ne not or regexMatch setEquals
      setIsSubset toBool`,
    array: `addToSet concatArrays filter firstN lastN map objectToArray push range regexFindAll reverseArray
      setDifference setIntersection setUnion slice sortArray split zip`,
    document: 'arrayToObject dateToParts mergeObjects regexFind',
    date: 'date dateAdd dateFromParts dateFromString dateSubtract dateTrunc toDate',
    objectId: 'oid toObjectId',
  }).flatMap(([type, names]) => operators(names).map((name) => [name, type] as const)),
);
