/*
 * Validates the panel's script and lists what was found. Each change of panel or script starts a
 * new check and aborts the one before, so the list belongs to the script on show. A check that
 * fails is listed as an error message like the others. The list can also be used alone, with
 * messages from elsewhere.
 */
import { useEffect, useState } from 'react';
import { createCancellation } from '../../common/cancellation.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ScriptMessage } from '../../formats/writing/writer.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { Icon, type IconName } from '../look/Icon.tsx';
import { validateScript } from './panelScript.ts';
import type { Panel } from './panels.ts';

/**
 * A type that is not here gets the info icon without a colour.
 */
const icons = new Map<string, IconName>([
  ['error', 'circleX'],
  ['warning', 'triangleAlert'],
  ['success', 'circleCheck'],
]);

/** What is wrong with the script. It is checked again whenever it changes. */
export const ScriptMessages = ({ panel, script }: { readonly panel: Panel; readonly script: string }) => {
  const dispatch = useWindowDispatch();
  // Undefined means that the check still runs; an empty list means that it found nothing.
  const [messages, setMessages] = useState<readonly ScriptMessage[]>();

  useEffect(() => {
    const controller = new AbortController();
    // Clears the old findings at once, so they don't stand beside a script they weren't made for.
    setMessages(undefined);
    // The catch comes before the then, so a failure turns into a list too. A check that ends after
    // its abort is ignored; otherwise a slow one for an old script could overwrite the newer
    // result.
    void dispatch(validateScript(panel, script, controller.signal))
      .catch((error: unknown) => [describeFailure(error)])
      .then((found) => !controller.signal.aborted && setMessages(found));
    // Runs before the next check starts and when the component goes away.
    return () => controller.abort(createCancellation());
  }, [dispatch, panel, script]);

  const sound = { type: 'success', title: getText('SCRIPTS___NO_PROBLEMS') };
  const waiting = { type: 'info', title: getText('SCRIPTS___VALIDATING') };
  // An empty list shows the line that there are no problems, an undefined one the line that the
  // check is running.
  return <MessageList messages={messages?.length === 0 ? [sound] : (messages ?? [waiting])} />;
};

/**
 * The role makes screen readers announce the messages when they change.
 */
export const MessageList = ({ messages }: { readonly messages: readonly ScriptMessage[] }) => (
  <div className="script-messages" role="status">
    {messages.map((message, index) => (
      <Message key={index} {...message} />
    ))}
  </div>
);

/**
 * The title is general; the error's own text goes into the context, which can be unfolded.
 */
const describeFailure = (error: unknown): ScriptMessage => ({
  type: 'error',
  title: getText('MODAL_WINDOW___FE_ERROR'),
  label: 'error',
  context: toPlainError(error).message,
});

const Message = ({ type, title, label, context }: ScriptMessage) => {
  const line = (
    <>
      <Icon name={icons.get(type) ?? 'info'} className={icons.has(type) ? `icon ${type}` : 'icon'} />
      <span className="name">{title}</span>
      <span className="secondary push">{label}</span>
    </>
  );
  // Without a context there is nothing to unfold, so the row is plain.
  if (!context) return <div className="list-row">{line}</div>;

  return (
    <details>
      <summary className="list-row">
        {line}
        <Icon name="chevronDown" />
      </summary>
      <p>{context}</p>
    </details>
  );
};
