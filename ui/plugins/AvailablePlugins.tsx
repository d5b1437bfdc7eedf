/*
 * Lists the plugins that can be installed and, below them, the state of the registry. The list is
 * computed at each render from the overview and whatever offer has arrived, so it grows when the
 * registry answers. Buttons change nothing themselves: they hand an operation to run, which reads
 * the lists again afterwards.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import { Icon } from '../look/Icon.tsx';
import { Markup } from '../look/Markup.tsx';
import { useWording } from '../frame/hooks.tsx';
import type { PluginTabProps } from './PluginManager.tsx';
import { installPlugin } from './changePlugins.ts';
import { listAvailable, setRegistry } from './pluginManager.ts';
import { matchesFilter, NothingFound, PluginRow } from './PluginRow.tsx';

/** What comes with the application shows at once, even while the registry is slow or can't be reached. */
export const AvailablePlugins = ({ overview, offer, filter, run }: PluginTabProps) => {
  const wording = useWording();
  // An empty result is announced only if a filter is set; otherwise the note below explains why
  // there is nothing. A plugin without an author can be installed even where canInstall is false,
  // but an incompatible one can't in either case.
  const found = listAvailable(overview, offer).filter((plugin) => matchesFilter(filter, plugin));
  return (
    <>
      {found.length === 0 && filter !== '' && <NothingFound />}
      <ul>
        {found.map((plugin) => (
          <PluginRow key={`${plugin.author}/${plugin.name}`} plugin={plugin}>
            {plugin.isInstalled ? (
              <span className="secondary">{getTargetText(wording, 'MODAL_WINDOW___PLUGIN_MANAGER_TAB_INSTALLED')}</span>
            ) : (
              <button
                type="button"
                className="button"
                disabled={!plugin.isCompatible || !(overview.canInstall || plugin.author === undefined)}
                onClick={() => run(installPlugin(plugin))}
              >
                {getTargetText(wording, 'PLUGIN_MANAGER___INSTALL')}
              </button>
            )}
          </PluginRow>
        ))}
      </ul>
      <Registry overview={overview} offer={offer} run={run} />
    </>
  );
};

/** Where the other plugins come from, or why there are none. */
const Registry = ({ overview, offer, run }: Omit<PluginTabProps, 'filter'>) => {
  const wording = useWording();
  // Starts from the present address, and is shared by all the states below except the one that
  // waits.
  const setButton = (
    <button type="button" className="button" onClick={() => run(setRegistry(overview.registryAddress))}>
      {getTargetText(wording, 'PLUGIN_MANAGER___SET_REGISTRY')}
    </button>
  );
  // Must come first: without an address, a missing offer doesn't mean that an answer is on its
  // way.
  if (!overview.registryAddress) {
    return (
      <div className="plugin-note secondary">
        <p>{getTargetText(wording, 'PLUGIN_MANAGER___NO_REGISTRY')}</p>
        {setButton}
      </div>
    );
  }
  if (!offer) return <p className="plugin-note secondary">{getTargetText(wording, 'PLUGIN_MANAGER___ASKING')}</p>;
  // Compared with undefined, so that an empty problem text still counts as a failure. Trying again
  // calls run without an operation, which only rereads the lists.
  if (offer.problem !== undefined) {
    return (
      <div className="plugin-note">
        <p className="message" title={offer.problem}>
          <Icon name="circleX" />
          {getTargetText(wording, 'MODAL_WINDOW___PLUGINS_ARE_NOT_AVAILABLE')}
        </p>
        <span className="values">
          <button type="button" className="button" onClick={() => run()}>
            {getTargetText(wording, 'PLUGIN_MANAGER___TRY_AGAIN')}
          </button>
          {setButton}
        </span>
      </div>
    );
  }
  return (
    <div className="plugin-note secondary">
      <Markup html={getTargetText(wording, 'MODAL_WINDOW___PLUGINS_NOTE')} />
      {setButton}
    </div>
  );
};
