import { getText } from '../../../config/texts/getText.ts';
import { openDialog } from '../../frame/dialogs/dialogs.ts';
import { openReferencedModel } from '../../lifecycle/opening/openInNewInstance.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { textEditor, type CodeMode } from '../../frame/textEditor/textEditor.ts';
import type { Owner } from '../owner.ts';
import { usePane, type InputProps } from '../paneContext.tsx';
import { ToolButton } from '../../look/ToolButton.tsx';
import { toText } from '../typedValues.ts';

/** A text of many lines, of which the pane shows the beginning. It is written in a window of its own. */
export const DetailsInput = ({
  owner,
  descriptor,
  value,
  inputId,
  isDisabled,
  tooltip,
  problem,
  onChange,
}: InputProps) => {
  const { target } = usePane().selection;
  const dispatch = useWindowDispatch();
  const {
    fieldName = '',
    fieldKeyword,
    template,
    templateOptions,
    markdown,
    validationRules,
    removeLineBreak,
  } = descriptor;
  const isList = Array.isArray(value);
  const text = isList ? value.map(toText).join('\n') : toText(value);
  const isText = template === undefined || textTemplates.has(template);
  const isReadOnly = isDisabled || descriptor.readonly || !descriptor.changeAction || !isText;
  const editText = isReadOnly
    ? getText(target, 'TOOLTIPS___SHOW')
    : `${getText(target, 'TOOLTIPS___EDIT')} ${fieldName.toLowerCase()}`;

  const edit = async () => {
    const answer = await dispatch(
      openDialog(textEditor, {
        title: fieldName,
        text,
        mode: getMode(template, templateOptions?.editorDialect),
        isMarkdown: template === 'textarea' && !isList && markdown !== false,
        isReadOnly,
        shouldBeJson: validationRules?.shouldBeJson,
        hasTimestamp: fieldKeyword === 'comments' || descriptor.addTimestampButton,
      }),
    );
    if (answer === undefined || answer === text) return;
    const written = removeLineBreak ? answer.replace(/\s*\r?\n\s*/g, ' ') : answer;
    onChange(isList ? written.split(/\r?\n/).filter((line) => line !== '') : written);
  };

  return (
    <span className="values">
      <input
        id={inputId}
        className="input"
        title={text || tooltip}
        value={text}
        readOnly
        aria-invalid={Boolean(problem)}
        aria-describedby={problem?.id}
        onDoubleClick={() => void edit()}
        onKeyDown={({ key }) => key === 'Enter' && void edit()}
      />
      <ToolButton icon="ellipsis" text={editText} onPress={() => void edit()} />
      {text && isFileOfModel(owner, fieldKeyword) && (
        <ToolButton
          icon="squareArrowOutUpRight"
          text={getText(target, 'TOOLTIPS___OPEN_MODEL_IN_NEW_INSTANCE')}
          onPress={() => dispatch(openReferencedModel(text))}
        />
      )}
    </span>
  );
};

/** Whether the property tells which other model something comes from. */
const isFileOfModel = ({ values }: Owner, keyword: string | undefined): boolean =>
  keyword === 'vodaravoModelPath' ||
  (keyword === 'refPath' && (values['refType'] === 'external' || values['refType'] === 'vodaravo'));

/** All others choose something, such as the definition that a reference leads to. Its text can only be read. */
const textTemplates: ReadonlySet<unknown> = new Set(['textarea', 'textAreaJson', 'codeEditor']);

const getMode = (template: unknown, dialect = 'javascript'): CodeMode | undefined => {
  if (template === 'textAreaJson') return 'json';
  if (template !== 'codeEditor') return undefined;
  return dialect === 'json' || dialect === 'yaml' ? dialect : 'javascript';
};
