/*
 * Shows the installed plugins with their actions, followed by the targets that are built in. Both
 * kinds pass the same filter and use the same row, but built-in ones can only be customized. Every
 * action goes through run, and the rows change when the lists have been read again.
 */
import type { InstalledPlugin } from '../../common/channels/plugins.ts';
import { builtInTargets } from '../../config/builtInTargets.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import { ToolButton } from '../look/ToolButton.tsx';
import { useWording } from '../frame/hooks.tsx';
import type { PluginTabProps } from './PluginManager.tsx';
import { removePlugin, togglePlugin, updatePlugin } from './changePlugins.ts';
import { listAvailable, showCustomization } from './pluginManager.ts';
import { matchesFilter, NothingFound, PluginRow } from './PluginRow.tsx';

/** The targets that come with the application can be added to like any other, so they stand here, too. */
export const InstalledPlugins = ({ overview, offer, filter, run }: PluginTabProps) => {
  const wording = useWording();
  const installed = overview.installed.filter((plugin) => matchesFilter(filter, plugin));
  // Brings the targets into the shape that the filter and the row expect. They carry no name, so
  // the filter sees only their title and description.
  const builtIn = builtInTargets
    .map((configs) => ({
      title: configs.target.name,
      description: findText(configs, 'PLUGIN_MANAGER___CUSTOM_PROPERTIES_DESCRIPTION') ?? '',
      isCompatible: true,
      link: configs.target.link,
    }))
    .filter((target) => matchesFilter(filter, target));

  if (installed.length + builtIn.length === 0) return <NothingFound />;
  // Paths serve as keys because names can repeat. If one folder holds abc and another ABC, both
  // rows show their path in place of the description. The switch takes its position from the
  // overview, so it moves only after the change has been read back.
  return (
    <ul>
      {installed.map((plugin) => (
        <PluginRow
          key={plugin.path}
          plugin={hasTwin(plugin, overview) ? { ...plugin, description: plugin.path } : plugin}
        >
          <UpdateButton plugin={plugin} overview={overview} offer={offer} run={run} />
          <CustomizeButton target={plugin.name.toUpperCase()} run={run} />
          <ToolButton
            icon="trash2"
            text={getTargetText(wording, 'MODAL_WINDOW___REMOVE')}
            onPress={() => run(removePlugin(plugin))}
          />
          <input
            type="checkbox"
            role="switch"
            className="switch"
            title={getTargetText(wording, 'PLUGIN_MANAGER___ENABLED')}
            aria-label={`${getTargetText(wording, 'PLUGIN_MANAGER___ENABLED')}: ${plugin.title}`}
            checked={!plugin.isDisabled}
            onChange={() => run(togglePlugin(plugin))}
          />
        </PluginRow>
      ))}
      {builtIn.map((target) => (
        <PluginRow key={target.link} plugin={target}>
          <CustomizeButton target={target.link} run={run} />
          <span className="secondary built-in">{getTargetText(wording, 'MODAL_WINDOW___PLUGIN_TYPE_NATIVE')}</span>
        </PluginRow>
      ))}
    </ul>
  );
};

/** If two folders hold plugins of one name, only their paths tell which one a row switches off. */
const hasTwin = ({ name, path }: InstalledPlugin, { installed }: PluginTabProps['overview']): boolean =>
  installed.some((other) => other.path !== path && other.name.toUpperCase() === name.toUpperCase());

type UpdateProps = Pick<PluginTabProps, 'overview' | 'offer' | 'run'> & { readonly plugin: InstalledPlugin };

/**
 * Offers a newer version of one plugin, or nothing.
 */
const UpdateButton = ({ plugin, overview, offer, run }: UpdateProps) => {
  const wording = useWording();
  // The name must match exactly here, while hasTwin ignores case. Until the registry has answered,
  // an update can come only from what listAvailable finds without an offer.
  const newer = listAvailable(overview, offer).find(({ name, isUpdate }) => isUpdate && name === plugin.name);
  // Permission to install and permission to check are separate, and an update needs both.
  if (!newer || !overview.canInstall || !overview.canCheckForUpdates) return null;
  // A newer version that doesn't fit this application is still named, as a tag without a button.
  if (!newer.isCompatible) {
    return (
      <span className="tag">
        {getTargetText(wording, 'PLUGIN_MANAGER___UPDATE_NEEDS_APPLICATION', { version: newer.version })}
      </span>
    );
  }
  return (
    <button type="button" className="button" onClick={() => run(updatePlugin(newer))}>
      {getTargetText(wording, 'PLUGIN_MANAGER___UPDATE_TO', { version: newer.version })}
    </button>
  );
};

/**
 * The target is a plugin's name in capitals or a built-in target's link, so showCustomization must
 * accept both.
 */
const CustomizeButton = ({ target, run }: Pick<PluginTabProps, 'run'> & { readonly target: string }) => (
  <ToolButton
    icon="folderOpen"
    text={getTargetText(useWording(), 'MODAL_WINDOW___PLUGIN_CUSTOMIZE')}
    onPress={() => run(showCustomization(target))}
  />
);
