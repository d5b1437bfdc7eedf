/*
 * Shows a message box made from a property's help info and waits for the answer. If that is the
 * support button, it has the host open a mail address with a prepared feature request.
 */
import type { HelpInfo } from '../../../config/descriptors/propertyDescriptor.ts';
import { findText, getTargetText } from '../../../config/texts/getText.ts';
import { isList } from '../../../model/lists.ts';
import { showMessageBox } from '../dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { findTarget } from '../../store/targets.ts';
import { toMailAddress } from '../errors/supportLetter.ts';

const supportButton = 'contactSupport';

/** Explains a property where it stands. A person who misses something there can write to support at once. */
export const showHelpInfoModal = ({
  title,
  content = '',
  buttons,
  featureNameForHelp = '',
}: HelpInfo): Thunk<Promise<void>> =>
  async function showHelpInfoAction(dispatch, getState, { host }) {
    const wording = findTarget(getState());
    // Without a usable list of buttons, the box still gets one to close it.
    const names = isList(buttons) && buttons.length > 0 ? buttons : ['close'];
    // `close` is looked up as `MODAL_WINDOW___CLOSE`, and a name without a text is shown as it is.
    // The support button needs its own case, as upper case alone gives `CONTACTSUPPORT`, without
    // the underscore of its key.
    const textOf = (name: string): string =>
      name === supportButton
        ? getTargetText(wording, 'MODAL_WINDOW___CONTACT_SUPPORT')
        : (findText(wording, `MODAL_WINDOW___${name.toUpperCase()}`) ?? name);

    const choice = await dispatch(
      showMessageBox({
        title: findText(wording, title ?? '') ?? (title || getTargetText(wording, 'TOOLTIPS___HELP')),
        html: findText(wording, content) ?? content,
        buttons: Object.fromEntries(names.map((name) => [name, textOf(name)])),
      }),
    );
    // Any other answer ends here, and no letter is made.
    if (choice !== supportButton) return;

    const letter = {
      subject: getTargetText(wording, 'MODAL_WINDOW___FEATURE_REQUEST_EMAIL_SUBJECT', {
        featureName: featureNameForHelp,
      }),
      body: getTargetText(wording, 'MODAL_WINDOW___FEATURE_REQUEST_EMAIL_BODY', { featureName: featureNameForHelp }),
    };
    void host.main.request('links:open', { address: toMailAddress(letter) });
  };
