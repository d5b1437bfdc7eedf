import {
  getCompositeKeyPaths,
  getPropertyConfig,
  getStructurePathsByFieldType,
  mapPropertyByStructurePaths,
} from '../../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import { isBlank, isRecord } from '../../../model/objects.ts';
import { findColumn } from '../commands/relationships.ts';
import { fitKeyPart, getDescriptors, keyLists } from './fitValues.ts';

interface Naming {
  /** Finds a table by its name, alone or behind that of its schema. An id is returned as it is. */
  readonly findTable: (names: unknown) => Entity | string | undefined;
  readonly onMissing: (name: string) => void;
}

/**
 * Gives an entity's properties and keys the ids of other tables and their columns. A source can only name them, and may
 * create them later.
 */
export const linkNamedTables = (target: TargetConfigs, entity: Entity, { findTable, onMissing }: Naming): Entity => {
  const descriptors = getDescriptors(target, 'collection');
  // A property for the table and one for its column may name the same.
  const missing = new Set<string>();
  const miss = (names: readonly unknown[]): void => void missing.add(names.filter(Boolean).join('.'));
  const find = (names: unknown): Entity | string | undefined => {
    const found = findTable(names);
    if (!found) miss([names].flat());
    return found;
  };
  const findTableId = (value: unknown): unknown => {
    const found = isBlank(value) ? '' : (find(value) ?? '');
    return typeof found === 'string' ? found : found.id;
  };
  const ofTables = getStructurePathsByFieldType(descriptors, ['selecthashed']).filter((path) =>
    [getPropertyConfig(descriptors, path)?.template].flat().includes('entities'),
  );
  const linked = ofTables.reduce((changed, path) => mapPropertyByStructurePaths(changed, path, findTableId), entity);

  const ofColumns = [...getStructurePathsByFieldType(descriptors, [...keyLists]), ...getCompositeKeyPaths(descriptors)];
  const whole = ofColumns.reduce((changed, path) => {
    const descriptor = getPropertyConfig(descriptors, path);
    const linkPart = (part: unknown): unknown => {
      if (!descriptor || !isRecord(part) || !part['entityName']) return part;
      const { containerName, entityName, ...own } = part;
      const table = find([containerName, entityName]);
      if (!table || typeof table === 'string') return [];
      const column = findColumn(table.properties ?? [], String(own['name']));
      if (!column) miss([containerName, entityName, own['name']]);
      const link = column && fitKeyPart(own, descriptor, () => column.id);
      // Without its path, a key means a column of its own table.
      return link ? { ...link, path: [table.id, column.id] } : [];
    };
    return mapPropertyByStructurePaths(changed, path, (parts) =>
      Array.isArray(parts) ? parts.flatMap(linkPart) : parts,
    );
  }, linked);
  for (const name of missing) onMissing(name);
  return whole;
};

export const describeMissingTable = (name: string): string =>
  `A property names "${name}", which isn't there. It stays empty.`;
