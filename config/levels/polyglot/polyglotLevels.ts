/*
 * Builds the tabs for the four levels of polyglot models from the shared detail lists, adding the
 * property that keeps an item out of derived models. The model has it on each relationship instead
 * of on its own details.
 */
import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import { sharedField } from '../fields/sharedField.ts';
import { entityDetails, containerDetails, dbDetails, detailsTab, viewDetails } from '../shared/detailLists.ts';
import { modelProperties } from '../shared/modelProperties.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';

/** Excludes an object from the derived models. */
const polyglotOnly = sharedField.vodaravoOnly;

/** The properties of polyglot models. Other models derive from them, but they derive from none. */
export const polyglotModelLevel: LevelConfig = [
  detailsTab(dbDetails('Vodaravo').filter((descriptor) => descriptor !== modelProperties.vodaravoModelPaths)),
  {
    ...relationshipsTab,
    structure: relationshipsTab.structure.map((group) => ({
      ...group,
      structure: [...(group.structure ?? []), polyglotOnly],
    })),
  },
];

export const polyglotContainerLevel: LevelConfig = [detailsTab([...containerDetails, polyglotOnly])];

/**
 * With "supertypes", an entity's further parents can be chosen only once parentCollection is set.
 */
export const polyglotEntityLevel: LevelConfig = [
  detailsTab([...entityDetails({ nesting: 'supertypes' }), polyglotOnly]),
];

export const polyglotViewLevel: LevelConfig = [detailsTab([...viewDetails, polyglotOnly])];
