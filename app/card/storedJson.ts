export type TextStore = Pick<Storage, 'getItem' | 'setItem'>;

/**
 * The stored list, or the default's fields overlaid by the stored ones that have the same type. The default where
 * nothing usable is stored; raises when the store fails.
 */
export function readStoredJson<Value extends object>(
  key: string,
  defaultValue: Value,
  texts: TextStore,
): Value {
  const stored = parseJson(texts.getItem(key));
  if (Array.isArray(defaultValue)) return Array.isArray(stored) ? (stored as Value) : defaultValue;
  if (typeof stored !== 'object' || stored === null) return defaultValue;
  const usable = Object.entries(stored).filter(([name, value]) => {
    const usual = defaultValue[name as keyof Value];
    return typeof value === typeof usual && Array.isArray(value) === Array.isArray(usual);
  });
  return { ...defaultValue, ...Object.fromEntries(usable) };
}

/** Gives whether the store took it. */
export function writeStoredJson(key: string, value: unknown, texts: TextStore): boolean {
  const text = JSON.stringify(value);
  try {
    texts.setItem(key, text);
    return texts.getItem(key) === text;
  } catch {
    return false;
  }
}

function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}
