/*
 * Shows a short tour of slides in a dialog, with a list for jumping and buttons for stepping. The
 * place in the list is the only local state, and list, slide and buttons all follow from it. The
 * check for showing the tour at start writes to the store at once, so it holds however the dialog
 * is closed.
 */
import { useState } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { showShortcut } from '../frame/commands/shortcuts.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { isMac } from '../frame/isMac.tsx';
import { Check } from '../look/Check.tsx';
import { Icon } from '../look/Icon.tsx';
import { changeGeneralOptions } from '../store/options.ts';
import './overview.css';

/**
 * The order here is the order of the tour. An id is part of the text keys: MODELS leads to
 * OVERVIEW___MODELS_TITLE, _LEAD and _POINTS, so a new slide needs all three texts.
 */
const slides = [
  { id: 'MODELS', icon: 'layers' },
  { id: 'WINDOW', icon: 'layoutGrid' },
  { id: 'READING', icon: 'fileInput' },
  { id: 'REUSE', icon: 'link2' },
  { id: 'WRITING', icon: 'bookOpen' },
] as const;

export const OverviewDialog = ({ onAnswer }: DialogProps<object, void>) => {
  const dispatch = useWindowDispatch();
  const isShownAtStart = useWindowState(({ options }) => options.general.shouldShowAppOverview);
  const [place, setPlace] = useState(0);
  const isLast = place === slides.length - 1;

  // Next is the submit button, so submitting moves on until the last slide and then closes: from
  // place 3 it goes to 4, and at 4 it answers. Back is disabled at 0, which keeps the place within
  // the list.
  return (
    <Modal
      title={getText('MAIN_MENU___QUORVELAN_OVERVIEW')}
      width={760}
      onCancel={() => onAnswer()}
      onSubmit={() => (isLast ? onAnswer() : setPlace(place + 1))}
      footer={
        <>
          <Check
            label={getText('OVERVIEW___SHOW_AT_START')}
            value={isShownAtStart}
            onChange={(shouldShowAppOverview) => dispatch(changeGeneralOptions({ shouldShowAppOverview }))}
          />
          <button type="button" className="button push" disabled={place === 0} onClick={() => setPlace(place - 1)}>
            {getText('OVERVIEW___BACK')}
          </button>
          <button type="submit" className="button primary" data-autofocus>
            {getText(isLast ? 'MODAL_WINDOW___CLOSE' : 'OVERVIEW___NEXT')}
          </button>
        </>
      }
    >
      <div className="modal-body overview">
        <nav>
          {slides.map(({ id, icon }, index) => (
            <button
              key={id}
              type="button"
              className="list-row"
              aria-current={index === place}
              onClick={() => setPlace(index)}
            >
              <Icon name={icon} />
              {getText(`OVERVIEW___${id}_TITLE`)}
            </button>
          ))}
        </nav>
        <Slide {...(slides[place] ?? slides[0])} />
      </div>
    </Modal>
  );
};

/**
 * Each line of the points is a name and a text parted by a colon and a space; a line without them
 * shows an empty text. Names serve as keys, so they must differ within a slide. In "Save: press
 * Ctrl+S", only Ctrl+S passes through showShortcut.
 */
const Slide = ({ id }: (typeof slides)[number]) => (
  <section className="modal-main" aria-live="polite">
    <h3>{getText(`OVERVIEW___${id}_TITLE`)}</h3>
    <p>{getText(`OVERVIEW___${id}_LEAD`)}</p>
    <dl>
      {getText(`OVERVIEW___${id}_POINTS`)
        .split('\n')
        .map((line) => line.split(': '))
        .map(([name, text]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd className="secondary">{text?.replace(/Ctrl\+\w/g, (shortcut) => showShortcut(shortcut, isMac))}</dd>
          </div>
        ))}
    </dl>
  </section>
);
