import { getNewGuid } from '../../model/ids.ts';

/** Every line behind the prefix, whatever ends it: a name with a line break in it must not get out of the comment. */
export const commentLines = (text: string, prefix = '// '): string =>
  text && prefix + text.replace(/(\r\n|[\n\r\u0085\u2028\u2029])(?!$)/g, (lineEnd) => lineEnd + prefix);

/** A comment inside of a line, which nothing in the text can end, nor open a second one in. */
export const commentInline = (text: string): string =>
  `/* ${text.replace(/\*(?=\/)/g, '* ').replace(/\/(?=\*)/g, '/ ')} */`;

/** No model can have this in a name, since nobody knows it beforehand. */
const secret = getNewGuid();

/**
 * A writer puts lines that hold these around the lines of a deactivated item. They do as keys and as values in JSON.
 * With the wrapping pair, the line above the start and the line below the end belong to the item too.
 */
export const markers = {
  start: `deactivated-start-${secret}`,
  end: `deactivated-end-${secret}`,
  wrappingStart: `deactivated-wrapping-start-${secret}`,
  wrappingEnd: `deactivated-wrapping-end-${secret}`,
} as const;

/** Takes the lines with markers out of a script, and turns what they enclose into comments. */
export const commentDeactivatedItems = (script: string, isCommenting = true): string => {
  if (!script.includes(secret)) return `${script}\n`;

  const lines = script.split('\n');
  let depth = 0;
  let isBelowWrapping = false;
  let result = '';
  for (const [index, line] of lines.entries()) {
    if (line.includes(markers.start) || line.includes(markers.wrappingStart)) {
      depth += 1;
    } else if (line.includes(markers.end) || line.includes(markers.wrappingEnd)) {
      isBelowWrapping = line.includes(markers.wrappingEnd);
      depth -= 1;
    } else {
      const isOff = depth > 0 || isBelowWrapping || lines[index + 1]?.includes(markers.wrappingStart);
      result += `${isCommenting && isOff ? commentLines(line) : line}\n`;
      isBelowWrapping = false;
    }
  }
  return result;
};
