const styleNames = new Set(['color', 'backgroundColor', 'fontSize', 'fontWeight', 'userSelect']);

/** A message may say how it wants to look: "[color:red, fontWeight:bold]Failed". "[dbo].[orders]" is only a name. */
export const getStyle = (message: string): { readonly text: string; readonly styleObject: Record<string, string> } => {
  const [prefix = '', list = ''] = /^\[([^\]]*:[^\]]*)\]/.exec(message) ?? [];
  const pairs = list.split(',').map((pair) => pair.split(':', 2).map((word) => word.trim()));

  return {
    text: message.slice(prefix.length),
    styleObject: Object.fromEntries(pairs.filter(([name = '']) => styleNames.has(name))),
  };
};
