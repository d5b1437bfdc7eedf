/*
 * Draws the health page: it asks how the folders are, and turns the answer into two status blocks
 * and a section with further help. `HealthPage` keeps the answer in its own state and passes it to
 * `getFileAccessStatus` and `getLocalStorageStatus`. `Block` and `Group` draw the data that these
 * return, without knowing which check it came from. The buttons get thunks and dispatch them, so
 * no component does the work itself.
 */
import { useEffect, useState } from 'react';
import type { Health } from '../../common/channels/support.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { writeToSupport } from '../frame/errors/failureButtons.ts';
import { downloadLogs } from '../frame/errors/logFile.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Icon, type IconName } from '../look/Icon.tsx';
import { Markup } from '../look/Markup.tsx';
import type { Thunk } from '../store/store.ts';
import { checkHealth, clearSettings } from './health.ts';
import { getFileAccessStatus, getLocalStorageStatus, type SettingGroup, type StatusBlock } from './statusBlocks.ts';
import './health.css';

/** Whether the application can keep what a person makes, and what to do when something is wrong. */
const HealthPage = () => {
  const dispatch = useWindowDispatch();
  // The selector must hand out the object from the store and not build a new one: with another
  // object at each render, the effect below would run again after every answer.
  const paths = useWindowState(({ options }) => options.paths);
  const [health, setHealth] = useState<Health>();
  // Runs after the first render and again when `paths` is another object. `void` discards the
  // promise, because React takes what an effect returns for its cleanup. Until the first answer is
  // there, the page shows its header only; later, the former blocks stay until the next answer
  // replaces them.
  useEffect(() => void dispatch(checkHealth).then(setHealth), [dispatch, paths]);

  return (
    <main className="pane health">
      <div className="canvas">
        <div className="health-blocks">
          <header>
            <h1>{getText('HEALTH_CHECK__HEADER')}</h1>
            <p>{getText('HEALTH_CHECK__SUBTITLE')}</p>
          </header>
          {health && (
            <>
              <Block icon="folder" block={getFileAccessStatus(health)} />
              <Block icon="hardDrive" block={getLocalStorageStatus(health)} />
              <Troubleshooting />
            </>
          )}
        </div>
      </div>
    </main>
  );
};

export default HealthPage;

const Block = ({ icon, block }: { readonly icon: IconName; readonly block: StatusBlock }) => {
  // `isOn`, `usage` and `canBeCleared` are optional, and what belongs to them is left out where
  // they are missing. `isOn` is compared with undefined because false has a meaning of its own:
  // the tag is there, and says off.
  const { title, status, isOn, usage, canBeCleared, groups, footer } = block;
  return (
    <section className={`box status-block ${status}`}>
      <h2 className="box-header">
        <Icon name={icon} />
        {title}
        {isOn !== undefined && (
          <span className={`tag push state-${isOn ? 'on' : 'off'}`}>
            {getText(isOn ? 'HEALTH_CHECK_FILE_ACCESS_ON' : 'HEALTH_CHECK_FILE_ACCESS_OFF')}
          </span>
        )}
      </h2>
      <div className="status-block-settings">
        {usage && (
          <div className="status-block-progress-bar">
            {usage.title}
            <progress aria-label={usage.title} max={100} value={usage.percentage} />
          </div>
        )}
        {groups.map((group) => (
          <Group key={group.title} {...group} />
        ))}
      </div>
      <footer className={`status-block-footer ${status}`}>
        <Icon name={status === 'ok' ? 'circleCheck' : 'info'} />
        <Markup html={footer} />
        {canBeCleared && <Button text="HEALTH_CHECK__LOCAL_STORAGE_CLEAR" run={clearSettings} />}
      </footer>
    </section>
  );
};

/**
 * The texts of the lines serve as keys, so they must differ within a group. The paths couldn't do
 * that: several lines can speak of the same folder.
 */
const Group = ({ title, status, lines }: SettingGroup) => (
  <div>
    <h3 className={`status-block-body-title ${status}`}>
      <Icon name={status === 'ok' ? 'circleCheck' : 'triangleAlert'} />
      {title}
    </h3>
    <ul>
      {lines.map(({ text, path, helpLink }) => (
        <li key={text} className="status-block-body-line">
          {text}
          {helpLink && (
            <>
              {' - '}
              <a href={helpLink} target="_blank" rel="noreferrer">
                {getText('HEALTH_CHECK__LOCAL_STORAGE_WHAT_IT_IS')}
              </a>
            </>
          )}
          {path && <small title={path}>{path}</small>}
        </li>
      ))}
    </ul>
  </div>
);

/**
 * Shown whatever the checks have found, also when all is well.
 */
const Troubleshooting = () => (
  <section className="box status-block troubleshooting">
    <h2 className="box-header">
      <Icon name="lifeBuoy" />
      {getText('HEALTH_CHECK__TROUBLESHOOTING_TITLE')}
    </h2>
    <div className="status-block-settings">
      <Button text="HEALTH_CHECK__TROUBLESHOOTING_GET_LOGS" run={downloadLogs} />
      <Button
        text="HEALTH_CHECK__TROUBLESHOOTING_CONTACT_SUPPORT"
        run={writeToSupport({ title: getText('HEALTH_CHECK__HEADER') })}
      />
    </div>
  </section>
);

/**
 * Takes a thunk instead of a callback, so `Block` and `Troubleshooting` need no `dispatch` of
 * their own. What the thunk returns isn't used here.
 */
const Button = ({ text, run }: { readonly text: TextKey; readonly run: Thunk<unknown> }) => {
  const dispatch = useWindowDispatch();
  return (
    <button type="button" className="button" onClick={() => dispatch(run)}>
      {getText(text)}
    </button>
  );
};
