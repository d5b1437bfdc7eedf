import { isRecord, omit, textOf } from '../../model/objects.ts';
import { getPointerSteps, type JsonSchema, mapSubschemas, resolvePointer } from '../jsonSchema/jsonSchema.ts';
import { measureText } from '../jsonSchema/writeNode.ts';

/** On a schema that stands for one inside of itself: the name of that definition. */
export const endKey = 'goesOnLike';

/**
 * A schema whose definitions stand in place of all references to them. A definition inside of itself ends at its second
 * level. In a schema where many definitions use each other, some end at the first one, since their texts multiply.
 */
export const unfoldReferences = (schema: JsonSchema): JsonSchema => {
  const { definitions, ...content } = schema;
  if (!isRecord(definitions)) return schema;

  const inner = new Map<string, JsonSchema>();
  let letters = 0;
  const unfold = (node: JsonSchema, isInner: boolean): JsonSchema => {
    const { $ref, ...own } = node;
    const steps = getPointerSteps(textOf($ref) ?? '');
    const definition = $ref === undefined ? undefined : resolvePointer({ definitions }, steps);
    if (!isRecord(definition)) return mapSubschemas(node, (child) => unfold(child, isInner));

    const end = { ...own, [endKey]: steps.at(-1) };
    if (isInner) return end;
    const key = steps.join('/');
    const written = inner.get(key) ?? omit(unfold(definition, true), ['title']);
    inner.set(key, written);
    letters += measureText(written).letters;
    return letters > roomForSecondLevels ? end : { ...written, ...own };
  };
  return unfold(content, false);
};

const roomForSecondLevels = 50_000;
