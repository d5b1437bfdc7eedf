/*
 * Provides a small graph database plugin, and models for it, to tests. The plugin exists once as a
 * list of texts, from which a target is built in memory and which can also be written to a home
 * folder, so both ways give tests the same plugin. Graphs are written as short strings and
 * expanded into a document, which can then be put into a store that knows the target.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { TextFile } from '../common/channels/plugins.ts';
import { buildTarget } from '../config/plugins/buildTarget.ts';
import { readPluginTree } from '../config/plugins/pluginTree.ts';
import type { TargetConfigs } from '../config/target.ts';
import { builtInRegistry, setConfigsByTarget } from '../config/registry/targetRegistry.ts';
import type { Document } from '../model/document.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type WindowStore } from '../ui/store/store.ts';

/**
 * The contents are written as objects for legibility and turned into the JSON text that a plugin's
 * files would have. The keys are paths relative to the plugin's folder.
 */
const files: readonly TextFile[] = Object.entries({
  'package.json': {
    name: 'network',
    version: '1.0.0',
    engines: { quorvelan: '>=0.1.0' },
    contributes: {
      target: { title: 'network' },
      features: { graphDB: true, relationships: { connectOnEntityLevel: true, hasData: true } },
    },
  },
  'types/text.json': { name: 'text', parentType: 'string', default: true, defaultValues: {} },
  'types/count.json': { name: 'count', parentType: 'numeric', default: true, defaultValues: {} },
  'properties_pane/field_level/fieldLevelConfig.json': { structure: { text: [], count: [] } },
}).map(([path, content]) => ({ path, text: JSON.stringify(content) }));

/** A target for a graph database: relationships join whole entities, and have fields. */
export const networkTarget: TargetConfigs = buildTarget(readPluginTree(files));

/** Installs the plugin below this home folder. */
export const installGraphPlugin = (home: string): void => {
  // The paths contain subfolders, so the folder of each file is created first. With `recursive`,
  // it is no error if it already exists, and a second installation overwrites the files.
  for (const { path, text } of files) {
    const file = join(home, '.quorvelan', 'plugins', 'network', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
};

export const createGraphStore = ({ model: mainModel, layout }: Document): WindowStore => {
  // The built-in targets stay available beside this one. The state needs the target because the
  // model refers to it by `appTarget`.
  const preloadedState = { targets: setConfigsByTarget(builtInRegistry, networkTarget), mainModel, layout };
  return createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
};

/**
 * Creates a graph. Names are used as ids, and an edge is written as "from name to". The entities are placed in rows,
 * and the model has no layout of the graph yet.
 */
export const createNetwork = (names: readonly string[], edges: readonly string[]): Document => {
  // "Person ACTED_IN Film" becomes `['Person', 'ACTED_IN', 'Film']`, so names can't contain
  // spaces. They must also differ, since nodes and edges use them as ids.
  const ends = edges.map((edge) => edge.split(' ') as [string, string, string]);
  const getFields = (id: string, name: string) => [{ id: `${id} ${name}`, name, type: 'text' }];
  const perRow = Math.ceil(Math.sqrt(names.length));
  // Edges get boxes in the layout too, after the nodes. With four nodes there are two per row: the
  // second node is at 400, 100, and the first edge, with index 4, is at 100, 500.
  const ids = [...names, ...ends.map(([, id]) => id)];

  // An edge is stored in two parts with the same id: the relationship holds its ends, and the
  // graph connection its fields. Every node starts with a field `name`, every edge with `since`,
  // and their ids contain the owner, as in "Person name".
  return {
    model: {
      id: 'network',
      appTarget: 'NETWORK',
      modelName: 'Network',
      buckets: [],
      collections: names.map((id) => ({ id, type: 'object', collectionName: id, properties: getFields(id, 'name') })),
      relationships: ends.map(([parentCollection, id, childCollection]) => ({
        id,
        name: id,
        level: 'entity',
        parentCollection,
        childCollection,
      })),
      graphConnections: ends.map(([, id]) => ({ id, name: id, properties: getFields(id, 'since') })),
      definitions: { id: 'definitions', type: 'definitions', properties: [] },
    },
    layout: {
      erd: ids.map((id, index) => ({
        id,
        x: 100 + 300 * (index % perRow),
        y: 100 + 200 * Math.floor(index / perRow),
        width: 240,
        height: 100,
      })),
      buckets: [],
      decorativeSymbols: [],
    },
  };
};

/** A graph with two lines between the same entities, and a loop. */
export const films = createNetwork(
  ['Person', 'Film', 'Studio', 'Genre'],
  [
    'Person ACTED_IN Film',
    'Person DIRECTED Film',
    'Person KNOWS Person',
    'Studio PRODUCED Film',
    'Film IN_GENRE Genre',
  ],
);
