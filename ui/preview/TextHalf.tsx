import { useMemo, useRef, type ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import CodeView, { type CodeControl, type CodeViewProps } from '../frame/code/CodeView.tsx';
import { useRunCommand } from '../frame/commands/useRunCommand.tsx';
import { saveText } from '../frame/dialogs/files/saveText.ts';
import { useWindowDispatch } from '../frame/hooks.tsx';
import { toFileName } from '../lifecycle/saving/choosePathToSave.ts';
import { Icon } from '../look/Icon.tsx';
import { ToolButton } from '../look/ToolButton.tsx';
import type { PreviewMessage } from './jsonPreview.ts';

interface TextHalfProps extends Omit<CodeViewProps, 'wrongLines' | 'ref'> {
  readonly messages: readonly PreviewMessage[] | undefined;
  /** The name of the object, for the file that the text may be saved to. */
  readonly name: string;
  /** Stands in the band, behind the label. */
  readonly children: ReactNode;
}

/** More messages wouldn't help anybody. */
const mostMessages = 100;

/** One text of the preview, and what is wrong with it. A message leads to its place. */
export const TextHalf = ({ messages, name, children, ...code }: TextHalfProps) => {
  const control = useRef<CodeControl>(null);
  const dispatch = useWindowDispatch();
  const run = useRunCommand();
  const title = getText('CENTRAL_PANE___JSON_PREVIEW_TOOLTIP', { target: code.label });
  const extension = code.mode === 'yaml' ? 'yaml' : 'json';
  const fileName = `${toFileName(`${name} ${code.label}`)}.${extension}`;
  const filters = [{ name: extension.toUpperCase(), extensions: [extension] }];
  const wrongLines = useMemo(() => messages?.flatMap(({ place }) => place?.line ?? []), [messages]);

  return (
    <section className="preview-half">
      <div className="band">
        <h2>{code.label}</h2>
        {children}
        <ToolButton
          icon="save"
          text={title}
          isDisabled={!code.text}
          onPress={() => void dispatch(saveText({ title, text: code.text, fileName, filters }))}
        />
      </div>
      {/* What is still being typed belongs to the text that was there, and not to the next one. */}
      <CodeView key={code.id} {...code} wrongLines={wrongLines} ref={control} />
      <div className="preview-messages" role="log">
        {messages?.slice(0, mostMessages).map(({ title, label, context, place, command, isWarning }, index) => (
          <button
            key={index}
            type="button"
            className="list-row"
            onClick={() => (command ? run(command) : place && control.current?.goTo(place))}
          >
            <Icon
              name={isWarning ? 'triangleAlert' : 'circleX'}
              className={isWarning ? 'icon warning' : 'icon error'}
            />
            <span>
              <strong>{title}</strong> {label && <code>{label}</code>} {context}
            </span>
            {place && <span className="secondary">{getText('PREVIEW___PLACE', { line: place.line })}</span>}
          </button>
        ))}
      </div>
    </section>
  );
};
