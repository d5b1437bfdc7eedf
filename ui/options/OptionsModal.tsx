/*
 * Shows the options as a dialog of tabbed pages that share one draft. The draft is made from the
 * state when the dialog opens, and comparing it with that first version tells whether leaving has
 * to ask. Validation runs with each rendering, whereas the git check is asynchronous and waits
 * until the person applies. If both find nothing, the dialog closes and `applyOptions` takes over
 * the draft.
 */
import { isEqual } from '../../common/records.ts';
import { useState, type ComponentType, type KeyboardEvent } from 'react';
import type { TextKey } from '../../config/texts/getText.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { UnsavedButtons } from '../frame/dialogs/UnsavedButtons.tsx';
import { useLeaving } from '../frame/dialogs/useLeaving.tsx';
import { reportLostSettings } from '../frame/errors/reportLostSettings.ts';
import { useWindowDispatch, useWindowState, useWindowStore } from '../frame/hooks.tsx';
import type { OptionsPage } from '../frame/optionsDialog.ts';
import { Icon } from '../look/Icon.tsx';
import { applyOptions } from './applyOptions.ts';
import { wordsOf, type PageProps } from './controls.tsx';
import type { GitOptions } from '../store/gitOptions.ts';
import { createDraft, findGitProblem, type OptionsProblem, validateOptions } from './draft.ts';
import { CustomPropertiesPage } from './pages/CustomPropertiesPage.tsx';
import { DisplayPage } from './pages/DisplayPage.tsx';
import { DocumentationPage } from './pages/DocumentationPage.tsx';
import { ForwardEngineeringPage } from './pages/ForwardEngineeringPage.tsx';
import { GeneralPage } from './pages/GeneralPage.tsx';
import { GitPage } from './pages/GitPage.tsx';
import { NamingPage } from './pages/NamingPage.tsx';
import { PathsPage } from './pages/PathsPage.tsx';
import { ProxyPage } from './pages/ProxyPage.tsx';
import { ReverseEngineeringPage } from './pages/ReverseEngineeringPage.tsx';
import './options.css';

/**
 * The order of the keys is that of the tabs and of the arrow keys, as `pageNames` is read from
 * here. The type demands an entry for each `OptionsPage`.
 */
const pages: Readonly<Record<OptionsPage, readonly [TextKey, ComponentType<PageProps>]>> = {
  general: ['MODAL_WINDOW___OPTIONS_GENERAL', GeneralPage],
  display: ['MODAL_WINDOW___OPTIONS_DISPLAY', DisplayPage],
  paths: ['MODAL_WINDOW___OPTIONS_DEFAULT_PATHS', PathsPage],
  proxy: ['MODAL_WINDOW___OPTIONS_NETWORK_PROXY', ProxyPage],
  reverseEngineering: ['MODAL_WINDOW___OPTIONS_REVERSE_ENGINEERING', ReverseEngineeringPage],
  forwardEngineering: ['MODAL_WINDOW___OPTIONS_FORWARD_ENGINEERING', ForwardEngineeringPage],
  documentation: ['MODAL_WINDOW___OPTIONS_DOCUMENTATION', DocumentationPage],
  customProperties: ['MODAL_WINDOW___OPTIONS_CUSTOM_PROPS', CustomPropertiesPage],
  namingConventions: ['MODAL_WINDOW___OPTIONS_NAMING_CONVENTION', NamingPage],
  git: ['MODAL_WINDOW___OPTIONS_GIT', GitPage],
};
const pageNames = Object.keys(pages) as OptionsPage[];

/**
 * Kept outside the component, so that the dialog reopens on the page shown last. A page in the
 * request goes first but isn't remembered here; only `show` does that.
 */
let lastPage: OptionsPage = 'general';

export const OptionsModal = ({ request, onAnswer }: DialogProps<{ readonly page: OptionsPage | undefined }, void>) => {
  const dispatch = useWindowDispatch();
  const { getState } = useWindowStore();
  // The initializer runs once per opening, so the draft is compared with the same start even if
  // the store changes meanwhile.
  const [before] = useState(() => createDraft(getState()));
  const [draft, setDraft] = useState(before);
  const { isAsking, leave } = useLeaving(!isEqual(draft, before), onAnswer);
  const [page, setPage] = useState(request.page ?? lastPage);
  const appTarget = useWindowState(({ mainModel }) => mainModel.appTarget);
  const [refused, setRefused] = useState<{ readonly git: GitOptions; readonly problem: OptionsProblem }>();
  // A refusal holds while `draft.git` is the very object that was refused. A git setting changed
  // through `partsOf` makes a new object, which drops the message and allows another try, while
  // changes to other groups keep the reference and thus the refusal.
  const problem = validateOptions(draft, appTarget) ?? (refused?.git === draft.git ? refused.problem : undefined);
  const [title, Page] = pages[page];

  const show = (name: OptionsPage) => setPage((lastPage = name));
  const pressKey = ({ key, currentTarget }: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (!step) return;
    // Adding the length keeps the number from going negative. With ten pages, ArrowUp on the first
    // gives (0 - 1 + 10) % 10 = 9, the last, and ArrowDown on the last gives (9 + 1 + 10) % 10 =
    // 0.
    const place = (pageNames.indexOf(page) + step + pageNames.length) % pageNames.length;
    show(pageNames[place] ?? page);
    // The buttons stand in the order of `pageNames`, so the same place finds the tab. Focus has to
    // be moved by hand, or it would stay on a tab that is no longer selected.
    currentTarget.querySelectorAll('button')[place]?.focus();
  };
  const apply = async () => {
    // Checked here too, so that a submit that doesn't come from the button applies nothing
    // invalid.
    if (problem) return;
    const gitProblem = await dispatch(findGitProblem(draft));
    if (gitProblem) {
      // The object that was checked is stored, not the current draft, which may have changed
      // during the wait. Showing the git page then puts the message before the person.
      setRefused({ git: draft.git, problem: gitProblem });
      show('git');
      return;
    }
    // The dialog closes without waiting for the saving. Nobody awaits that promise any more, so a
    // failure has to be caught and reported here.
    onAnswer();
    dispatch(applyOptions(draft)).catch((error: unknown) => dispatch(reportLostSettings(error)));
  };

  return (
    <Modal
      title={wordsOf('MODAL_WINDOW___OPTIONS')}
      width={860}
      onCancel={leave}
      onSubmit={() => void apply()}
      footer={
        isAsking ? (
          <UnsavedButtons action={wordsOf('MODAL_WINDOW___APPLY')} isReady={!problem} onDiscard={onAnswer} />
        ) : (
          <ModalButtons action={wordsOf('MODAL_WINDOW___APPLY')} isReady={!problem} onCancel={onAnswer} />
        )
      }
    >
      <div className="modal-body options">
        <div role="tablist" aria-orientation="vertical" onKeyDown={pressKey}>
          {pageNames.map((name) => (
            <button
              key={name}
              type="button"
              role="tab"
              className="list-row"
              aria-selected={name === page}
              tabIndex={name === page ? 0 : -1}
              data-autofocus={name === page || undefined}
              title={name === problem?.page ? problem.message : undefined}
              onClick={() => show(name)}
            >
              {wordsOf(pages[name][0])}
              {name === problem?.page && <Icon name="circleX" className="icon error push" />}
            </button>
          ))}
        </div>
        <div key={page} role="tabpanel" className="scroll" aria-label={wordsOf(title)}>
          <Page draft={{ value: draft, onChange: setDraft }} problem={problem} onClose={onAnswer} />
        </div>
      </div>
    </Modal>
  );
};
