import { errorClasses, type ErrorClass } from './errors.ts';

type CodesByClass = { [Name in keyof typeof errorClasses]?: string | readonly string[] };

/** The table from an exchange's error codes to classes, written by class: `{ BadSymbol: '1001 1002' }`. */
export function errorTable(codesByClass: CodesByClass): { [code: string]: ErrorClass } {
  const table: { [code: string]: ErrorClass } = {};
  for (const [name, codes] of Object.entries(codesByClass)) {
    const errorClass = errorClasses[name as keyof typeof errorClasses];
    for (const code of typeof codes === 'string' ? codes.trim().split(/\s+/) : codes) {
      table[code] = errorClass;
    }
  }
  return table;
}
