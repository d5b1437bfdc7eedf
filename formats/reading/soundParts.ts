import { getText } from '../../config/texts/getText.ts';
import { type Damage, type Losses, repairShapes } from '../../model/repairShapes.ts';
import type { ModelParts } from './reader.ts';

/**
 * Makes sure that the parts have the shapes of a model file, so that everything can be opened again after it was saved.
 * A wrong value is left out with a warning.
 */
export const withSoundShapes = <Parts extends ModelParts>(parts: Parts, warn: (message: string) => void): Parts => {
  const losses: Losses = { damages: [], gaps: [] };
  const { definitions: properties, modelProperties, ...lists } = parts;
  const sound = {
    ...repairShapes(lists, losses),
    ...(properties && { definitions: repairShapes({ definitions: { properties } }, losses).definitions.properties }),
    ...(modelProperties && { modelProperties: repairShapes(modelProperties, losses) }),
  };
  for (const damage of losses.damages) warn(describe(damage));
  return sound as Parts;
};

const describe = ({ place, expected }: Damage): string =>
  getText(expected === 'shallower' ? 'READING___PART_TOO_DEEP' : 'READING___PART_LEFT_OUT', {
    place: (expected === 'shallower' ? place.slice(0, 4) : place).join('/'),
    shape: describeShape(expected),
  });

export const describeShape = (expected: Damage['expected']): string =>
  expected === 'shallower' ? '' : getText(shapeTexts[expected]);

const shapeTexts = {
  text: 'MODEL_FILE___A_TEXT',
  texts: 'MODEL_FILE___A_LIST_OF_IDS',
  paths: 'MODEL_FILE___A_LIST_OF_IDS',
  record: 'MODEL_FILE___AN_OBJECT',
  notes: 'MODEL_FILE___AN_OBJECT',
  item: 'MODEL_FILE___AN_OBJECT',
  items: 'MODEL_FILE___A_LIST',
} as const;
