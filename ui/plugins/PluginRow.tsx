import type { ReactNode } from 'react';
import type { PluginDescription } from '../../common/channels/plugins.ts';
import { getText } from '../../config/texts/getText.ts';
import { useWording } from '../frame/hooks.tsx';

interface PluginRowProps {
  readonly plugin: Pick<PluginDescription, 'title' | 'version' | 'description' | 'isCompatible'>;
  /** What can be done with it. */
  readonly children?: ReactNode;
}

export const PluginRow = ({ plugin: { title, version, description, isCompatible }, children }: PluginRowProps) => {
  const wording = useWording();
  return (
    <li className="plugin-row">
      <div className="plugin-text">
        <p className="plugin-title">
          <span className="name" title={title}>
            {title}
          </span>
          <span className="secondary">{version}</span>
          {!isCompatible && (
            <span className="tag" title={getText(wording, 'MODAL_WINDOW___INCOMPATIBLE_MESSAGE')}>
              {getText(wording, 'MODAL_WINDOW___INCOMPATIBLE')}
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

/** What a person typed stands in the plugin's name or in what it says about itself. */
export const matchesFilter = (filter: string, { title, description = '' }: PluginRowProps['plugin']): boolean =>
  `${title} ${description}`.toLowerCase().includes(filter.trim().toLowerCase());

export const NothingFound = () => (
  <p className="placeholder">{getText(useWording(), 'PLUGIN_MANAGER___NOTHING_FOUND')}</p>
);
