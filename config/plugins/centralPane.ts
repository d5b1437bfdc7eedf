import { isRecord } from '../../model/objects.ts';
import { erdConfig } from '../defaults/diagramConstants.ts';
import type { CentralPaneConfig, SampleSettings } from '../target.ts';
import { jsonCentralPane } from '../values/centralPane.ts';
import type { PluginConfigTree, PluginFieldType } from './pluginTree.ts';

/** How a plugin's models are drawn, and the samples of its types. What it leaves out is as for JSON documents. */
export const buildCentralPane = ({ types = {}, central_pane: pane = {} }: PluginConfigTree): CentralPaneConfig => {
  const { defaultSamples, dtdAbbreviation, relationships, styleConfig } = jsonCentralPane.collectionLevel;
  const ownTypes = Object.entries(types);
  const abbreviations = pane['erdAbbreviations'];
  return {
    collectionLevel: {
      defaultSamples: {
        ...defaultSamples,
        ...Object.fromEntries(ownTypes.flatMap(([name, type]) => (hasSample(type) ? [[name, sampleOf(type)]] : []))),
      },
      dtdAbbreviation: {
        ...dtdAbbreviation,
        ...Object.fromEntries(
          ownTypes.map(([name, type]) => [name, type.dtdAbbreviation ?? dtdAbbreviation[name] ?? `{${name}}`]),
        ),
      },
      relationships,
      styleConfig: pane['styleConfig'] ?? styleConfig,
    },
    dbLevel: {
      erdConfig,
      abbreviations: isRecord(abbreviations) ? (abbreviations as Readonly<Record<string, string>>) : {},
      tabsConfig: jsonCentralPane.dbLevel.tabsConfig,
    },
  };
};

const hasSample = ({ sample }: PluginFieldType): boolean => sample !== undefined;

const sampleOf = ({ sample, useSample = true }: PluginFieldType): SampleSettings => ({ sample, useSample });
