import type { TextFile } from '../common/channels/plugins.ts';
import { buildTarget } from '../config/plugins/buildTarget.ts';
import { readPluginTree } from '../config/plugins/pluginTree.ts';
import type { TargetConfigs } from '../config/target.ts';

/** The kinds of nesting, by the name of their plugin. The name in capitals is the `appTarget` of its models. */
const nestings = {
  /** A tree of any depth, in which entities may also be without a parent. */
  nested: true,
  /** One level of nesting, arranged horizontally or vertically. A child can't exist without its parent. */
  resources: { level: 1, isVirtual: true },
  /** Classes, each with any number of superclasses. */
  classes: { hasMultipleParents: true, subclassRelationships: true },
} as const;

type PluginName = keyof typeof nestings;

const listFiles = (name: PluginName): readonly TextFile[] => {
  const property = (propertyName: string, propertyKeyword: string, propertyType: string) => ({
    propertyName,
    propertyKeyword,
    propertyType,
  });
  const scalar = [property('Required', 'required', 'checkbox'), property('Primary key', 'primaryKey', 'checkbox')];

  return Object.entries({
    'package.json': {
      name,
      version: '1.0.0',
      engines: { quorvelan: '>=0.1.0' },
      contributes: { target: { title: name }, features: { nestedCollections: nestings[name] } },
    },
    'types/text.json': { name: 'text', parentType: 'string', defaultValues: {} },
    'types/struct.json': { name: 'struct', parentType: 'document', defaultValues: {} },
    'properties_pane/field_level/fieldLevelConfig.json': { structure: { text: scalar, struct: [] } },
    'properties_pane/defaultData.json':
      name === 'nested' ? {} : { nestedCollection: { collectionName: 'New child', entityType: 'child' } },
  }).map(([path, content]) => ({ path, text: JSON.stringify(content) }));
};

const build = (name: PluginName): TargetConfigs => buildTarget(readPluginTree(listFiles(name)));

export const nestedTarget = build('nested');
export const resourcesTarget = build('resources');
export const classesTarget = build('classes');
