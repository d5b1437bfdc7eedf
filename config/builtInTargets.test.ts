import { expect, test } from 'vitest';
import { builtInTargets } from './builtInTargets.ts';
import type { LevelConfig } from './descriptors/levelConfig.ts';
import type { PropertyDescriptor } from './descriptors/propertyDescriptor.ts';
import { getDecorativeSymbolProperties, getDiagramViewProperties } from './levels/drawnItems.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getFieldLevel,
  getModelLevel,
  getViewLevel,
} from './levels/levelConfigs.ts';

const withNested = (descriptors: readonly PropertyDescriptor[]): readonly PropertyDescriptor[] =>
  descriptors.flatMap((descriptor) => [descriptor, ...withNested(descriptor.structure ?? [])]);

const propertiesOf = (level: LevelConfig) => level.flatMap(({ structure }) => withNested(structure));

const isUnresolvedKey = (text: unknown) => typeof text === 'string' && /^[A-Z_]+__[A-Z0-9_]+$/.test(text);

for (const target of builtInTargets) {
  const levels = [getModelLevel, getContainerLevel, getEntityLevel, getViewLevel].map((getLevel) => getLevel(target));
  const fieldLevel = getFieldLevel(target);
  const fieldProperties = withNested([
    ...Object.values(fieldLevel.structure).flat(),
    ...(fieldLevel.tabs ?? []).flatMap(({ structure }) => Object.values(structure).flat()),
  ]);
  const properties = [
    ...levels.flatMap(propertiesOf),
    ...fieldProperties,
    ...getDiagramViewProperties(target),
    ...getDecorativeSymbolProperties(target),
  ];

  test(`every caption of ${target.target.name} is worded`, () => {
    const texts = properties.flatMap(({ fieldName, fieldTooltip, propertyNameFull }) => [
      fieldName,
      propertyNameFull,
      ...(typeof fieldTooltip === 'object' ? Object.values(fieldTooltip).flat() : [fieldTooltip]),
    ]);
    const tabNames = levels.flat().map(({ tabName }) => tabName);
    expect([...new Set([...texts, ...tabNames].filter(isUnresolvedKey))]).toEqual([]);
  });

  test(`every type that ${target.target.name} offers has properties and a template`, () => {
    const types = Object.keys(fieldLevel.options).filter((type) => !type.startsWith('___'));
    const incomplete = types.filter((type) => !fieldLevel.structure[type]?.length || !fieldLevel.defaultsValue[type]);
    expect({ count: types.length > 0, incomplete }).toEqual({ count: true, incomplete: [] });
  });
}
