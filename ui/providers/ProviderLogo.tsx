import plugIcon from 'lucide-static/icons/plug.svg?raw';
import type { GitProviderId } from '../../common/git/providers.ts';
import { Icon } from '../look/Icon.tsx';
import { providerLogos } from './providerLogos.ts';
import './providers.css';

/** A plug stands for a provider that isn't known yet. */
export const ProviderLogo = ({ provider }: { readonly provider: GitProviderId | undefined }) =>
  provider ? (
    <svg className="provider-logo" viewBox="0 0 24 24" aria-hidden>
      <path d={providerLogos[provider]} />
    </svg>
  ) : (
    <Icon name={{ drawing: plugIcon }} />
  );
