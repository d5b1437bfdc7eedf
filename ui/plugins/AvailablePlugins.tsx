import { getText } from '../../config/texts/getText.ts';
import { Icon } from '../look/Icon.tsx';
import { Markup } from '../look/Markup.tsx';
import { useWording } from '../frame/hooks.tsx';
import type { PluginTabProps } from './PluginManager.tsx';
import { installPlugin } from './changePlugins.ts';
import { setRegistry } from './pluginManager.ts';
import { matchesFilter, NothingFound, PluginRow } from './PluginRow.tsx';

export const AvailablePlugins = ({ overview, offer, filter, run }: PluginTabProps) => {
  const wording = useWording();
  const found = (offer?.plugins ?? []).filter((plugin) => matchesFilter(filter, plugin));
  const setButton = (
    <button type="button" className="button" onClick={() => run(setRegistry(overview.registryAddress))}>
      {getText(wording, 'PLUGIN_MANAGER___SET_REGISTRY')}
    </button>
  );

  if (!overview.registryAddress) {
    return (
      <div className="placeholder">
        <p>{getText(wording, 'PLUGIN_MANAGER___NO_REGISTRY')}</p>
        {setButton}
      </div>
    );
  }
  if (!offer) return <p className="placeholder">{getText(wording, 'PLUGIN_MANAGER___ASKING')}</p>;
  if (offer.problem !== undefined) {
    return (
      <div className="placeholder">
        <p className="message" title={offer.problem}>
          <Icon name="circleX" />
          {getText(wording, 'MODAL_WINDOW___PLUGINS_ARE_NOT_AVAILABLE')}
        </p>
        <button type="button" className="button" onClick={() => run()}>
          {getText(wording, 'PLUGIN_MANAGER___TRY_AGAIN')}
        </button>
        {setButton}
      </div>
    );
  }
  return (
    <>
      {found.length === 0 && filter !== '' && <NothingFound />}
      <ul>
        {found.map((plugin) => (
          <PluginRow key={`${plugin.author}/${plugin.name}`} plugin={plugin}>
            {plugin.isInstalled ? (
              <span className="secondary">{getText(wording, 'MODAL_WINDOW___PLUGIN_MANAGER_TAB_INSTALLED')}</span>
            ) : (
              <button
                type="button"
                className="button"
                disabled={!plugin.isCompatible || !overview.canInstall}
                onClick={() => run(installPlugin(plugin))}
              >
                {getText(wording, 'PLUGIN_MANAGER___INSTALL')}
              </button>
            )}
          </PluginRow>
        ))}
      </ul>
      <div className="plugin-note secondary">
        <Markup html={getText(wording, 'MODAL_WINDOW___PLUGINS_NOTE')} />
        {setButton}
      </div>
    </>
  );
};
