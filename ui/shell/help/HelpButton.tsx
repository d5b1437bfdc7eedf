import { getText } from '../../../config/texts/getText.ts';
import { useWording } from '../hooks.tsx';

/** Opens a page of the online help. Where the publisher has none, there is no button either. */
export const HelpButton = ({ url }: { readonly url: string | undefined }) => {
  const text = getText(useWording(), 'TOOLTIPS___HELP');
  if (!url) return null;
  return (
    <a className="tool help-link-ico" href={url} target="_blank" rel="noreferrer" title={text} aria-label={text}>
      ?
    </a>
  );
};
