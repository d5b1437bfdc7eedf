/*
 * Draws one plugin as a row with logo, texts and whatever buttons the caller passes, and decides
 * which plugins a filter lets through. An empty or blank filter matches everything, since it is
 * trimmed to an empty string, which every string includes.
 */
import { type ReactNode, useState } from 'react';
import type { PluginDescription } from '../../common/channels/plugins.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { useWording } from '../frame/hooks.tsx';

interface PluginRowProps {
  /**
   * Only the fields that the row draws, so built-in targets, which have neither path nor version,
   * fit as well.
   */
  readonly plugin: Pick<PluginDescription, 'title' | 'version' | 'description' | 'isCompatible' | 'icon_url'>;
  /** The buttons of the row. */
  readonly children?: ReactNode;
}

export const PluginRow = ({ plugin, children }: PluginRowProps) => {
  const { title, version, description, isCompatible } = plugin;
  const wording = useWording();
  // The logo is keyed by its address, so a new address gets a new try even if the earlier picture
  // failed to load.
  return (
    <li className="plugin-row">
      <Logo key={plugin.icon_url} address={plugin.icon_url} title={title} />
      <div className="plugin-text">
        <p className="plugin-title">
          <span className="name" title={title}>
            {title}
          </span>
          <span className="secondary">{version}</span>
          {!isCompatible && (
            <span className="tag" title={getTargetText(wording, 'MODAL_WINDOW___INCOMPATIBLE_MESSAGE')}>
              {getTargetText(wording, 'MODAL_WINDOW___INCOMPATIBLE')}
            </span>
          )}
        </p>
        <p className="name secondary" title={description}>
          {description}
        </p>
      </div>
      {children}
    </li>
  );
};

/** Where there is no picture, the first letter keeps the names in one column. */
const Logo = ({ address, title }: { readonly address: string | undefined; readonly title: string }) => {
  // Set once loading fails; the picture then gives way to the letter, such as G for a title of
  // Graph.
  const [isMissing, setMissing] = useState(false);
  return (
    <span className="plugin-logo secondary" aria-hidden data-letter={address && !isMissing ? '' : title.charAt(0)}>
      {address && !isMissing && <img src={address} alt="" onError={() => setMissing(true)} />}
    </span>
  );
};

/** What a person typed stands in the plugin's name or in what it says about itself. */
export const matchesFilter = (
  filter: string,
  { name = '', title, description = '' }: Partial<PluginDescription>,
): boolean => `${name} ${title} ${description}`.toLowerCase().includes(filter.trim().toLowerCase());

/**
 * Shared by both tabs.
 */
export const NothingFound = () => (
  <p className="placeholder">{getTargetText(useWording(), 'PLUGIN_MANAGER___NOTHING_FOUND')}</p>
);
