/*
 * Draws a link that opens in a new tab when there is a `url`; otherwise, given `info`, a button
 * that dispatches `showHelpInfoModal`. An empty `url` counts as none.
 */
import type { HelpInfo } from '../../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWording } from '../hooks.tsx';
import { showHelpInfoModal } from './helpInfo.ts';

interface HelpButtonProps {
  readonly url: string | undefined;
  readonly info?: HelpInfo | undefined;
}

/** Opens a page of the online help, or else a box that explains. Without either, there is no button. */
export const HelpButton = ({ url, info }: HelpButtonProps) => {
  // The hooks stand before the first return, since React needs them called in the same order at
  // each drawing.
  const text = getTargetText(useWording(), 'TOOLTIPS___HELP');
  const dispatch = useWindowDispatch();
  if (url) {
    return (
      <a className="tool help-link-ico" href={url} target="_blank" rel="noreferrer" title={text} aria-label={text}>
        ?
      </a>
    );
  }
  return (
    info && (
      <button
        type="button"
        className="tool help-link-ico"
        title={text}
        aria-label={text}
        onClick={() => void dispatch(showHelpInfoModal(info))}
      >
        ?
      </button>
    )
  );
};
