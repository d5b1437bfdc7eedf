import { isAddress } from '../../../common/address.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { Icon } from '../../look/Icon.tsx';
import { usePane, type InputProps } from '../paneContext.tsx';
import { TextInput } from './TextInput.tsx';

/** An address with a button that opens it. Only pages of the web can be opened, since the address comes from a file. */
export const LinkInput = (props: InputProps) => {
  const { target } = usePane().selection;
  const address = textOrEmpty(props.value);
  const text = getTargetText(target, 'PROPERTIES_PANE___OPEN_LINK');
  return (
    <span className="values">
      <TextInput {...props} />
      {isAddress(address) && (
        <a className="tool" href={address} target="_blank" rel="noreferrer" title={text} aria-label={text}>
          <Icon name="squareArrowOutUpRight" />
        </a>
      )}
    </span>
  );
};
