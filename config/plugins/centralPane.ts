/*
 * Merges a plugin's drawing settings with those of JSON documents. The samples and marks of the
 * plugin's own types are collected first and then laid over the defaults.
 */
import { isRecord } from '../../model/objects.ts';
import { erdConfig } from '../defaults/diagramConstants.ts';
import type { CentralPaneConfig, SampleSettings } from '../target.ts';
import { jsonCentralPane } from '../values/centralPane.ts';
import type { PluginConfigTree } from './pluginTree.ts';

/** How a plugin's models are drawn, and the samples of its types. Missing settings are those of JSON documents. */
export const buildCentralPane = ({ types = {}, central_pane: pane = {} }: PluginConfigTree): CentralPaneConfig => {
  const { defaultSamples, dtdAbbreviation, relationships, styleConfig } = jsonCentralPane.collectionLevel;
  // Spread last below, so a plugin's own values win. A type "point" without a mark gets "{point}",
  // unless the JSON defaults have a mark for "point"; a mark in its own file replaces either.
  const own = getSamplesAndMarks(types);
  const abbreviations = pane['erdAbbreviations'];
  const general = pane['generalCentralPaneConfig'];
  return {
    collectionLevel: {
      defaultSamples: { ...defaultSamples, ...own.defaultSamples },
      dtdAbbreviation: {
        ...Object.fromEntries(Object.keys(types).map((name) => [name, `{${name}}`])),
        ...dtdAbbreviation,
        ...own.dtdAbbreviation,
      },
      relationships,
      styleConfig: pane['styleConfig'] ?? styleConfig,
    },
    dbLevel: {
      erdConfig,
      abbreviations: isRecord(abbreviations) ? (abbreviations as Readonly<Record<string, string>>) : {},
      tabsConfig: jsonCentralPane.dbLevel.tabsConfig,
    },
    ...(isRecord(general) && { generalCentralPaneConfig: general }),
  };
};

/** The sample of each type, and its symbol in the tree of data types. */
export const getSamplesAndMarks = (types: PluginConfigTree['types'] = {}) => {
  const defaultSamples: Record<string, SampleSettings> = {};
  const dtdAbbreviation: Record<string, string> = {};
  for (const [name, type] of Object.entries(types)) {
    // Only undefined means that there is no sample: 0, false and an empty text are kept as
    // samples. A sample is used unless the type sets useSample to false.
    if (type.sample !== undefined) defaultSamples[name] = { sample: type.sample, useSample: type.useSample ?? true };
    if (type.dtdAbbreviation !== undefined) dtdAbbreviation[name] = type.dtdAbbreviation;
  }
  return { defaultSamples, dtdAbbreviation };
};
