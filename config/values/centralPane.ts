import { erdConfig } from '../defaults/diagramConstants.ts';
import type { CentralPaneConfig, SampleSettings } from '../target.ts';
import { couchbaseSamples, dynamoDbSamples, jsonSamples, mongoDbSamples } from './samples.ts';
import {
  couchbaseTreeAbbreviations,
  dynamoDbTreeAbbreviations,
  jsonTreeAbbreviations,
  mongoDbTreeAbbreviations,
} from './treeAbbreviations.ts';

/** What is shown beside a field's name in an entity's box, from left to right. */
const styleConfig = { field: { erd: ['keys', 'type', 'indexes', 'refType'] } };

/**
 * Types that a relationship may join although they differ: a key that is a whole number, and one that may be any
 * number.
 */
const relationships = { types: { integer: ['number'], number: ['integer'] } };

const tabsConfig = {
  diagramViewLevel: [
    // The page itself only exists for graph targets.
    {
      name: 'CENTRAL_PANE___TAB_GRAPH_DIAGRAM_VIEW',
      tabKeyword: 'graphdiagram',
      link: '/graphdiagram',
      visible: true,
      disabled: false,
    },
    {
      name: 'CENTRAL_PANE___TAB_DIAGRAM_VIEW',
      tabKeyword: 'diagram',
      link: '/diagram',
      visible: true,
      disabled: false,
    },
  ],
};

const createCentralPane = ({ samples, treeAbbreviations, abbreviations = {} }: PaneData): CentralPaneConfig => ({
  collectionLevel: { defaultSamples: samples, dtdAbbreviation: treeAbbreviations, relationships, styleConfig },
  dbLevel: { erdConfig, abbreviations, tabsConfig },
});

interface PaneData {
  readonly samples: Readonly<Record<string, SampleSettings>>;
  readonly treeAbbreviations: Readonly<Record<string, string>>;
  /** Short names of modes and subtypes in diagrams. */
  readonly abbreviations?: Readonly<Record<string, string>>;
}

export const jsonCentralPane = createCentralPane({
  samples: jsonSamples,
  treeAbbreviations: jsonTreeAbbreviations,
});

export const mongoDbCentralPane = createCentralPane({
  samples: mongoDbSamples,
  treeAbbreviations: mongoDbTreeAbbreviations,
  abbreviations: { integer32: 'int32', integer64: 'int64', decimal128: 'dec128' },
});

export const dynamoDbCentralPane = createCentralPane({
  samples: dynamoDbSamples,
  treeAbbreviations: dynamoDbTreeAbbreviations,
  abbreviations: { string: 'S', object: 'S', array: 'S' },
});

export const couchbaseCentralPane = createCentralPane({
  samples: couchbaseSamples,
  treeAbbreviations: couchbaseTreeAbbreviations,
});
