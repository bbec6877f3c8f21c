import { type Audience, type MatrixRow, matrixRow } from './matrix';

export interface TemplateRegistration {
  templateId: string;
  /** The feature that owns the document. */
  owningModule: string;
  audience: Audience;
  /** The part of the print page's address that names the template. */
  route: string;
  /** The document's name, as the teacher reads it. */
  title: string;
}

export class TemplateNotRegistered extends Error {
  override readonly name = 'TemplateNotRegistered';

  constructor(templateId: string) {
    super(
      `Template "${templateId}" is not registered, so it cannot render. Every printable or exportable template must register with the M0 registry.`,
    );
  }
}

export class ExportDenied extends Error {
  override readonly name = 'ExportDenied';

  constructor(
    readonly templateId: string,
    readonly deniedGroups: readonly string[],
  ) {
    super(
      `Export blocked: "${templateId}" is not permitted to include ${deniedGroups.join(', ')}. The export matrix grants each document exactly what it lists, and nothing else.`,
    );
  }
}

/** All documents that can be printed. Each needs a row in the export matrix, which says what it may carry. */
export class TemplateRegistry {
  readonly #templates = new Map<string, TemplateRegistration>();

  register(template: TemplateRegistration): void {
    const { templateId, owningModule, audience } = template;
    const row = matrixRow(templateId);
    if (this.has(templateId)) throw new Error(`template "${templateId}" is already registered`);
    if (!row) throw new Error(`template "${templateId}" has no export-matrix row.`);
    if (owningModule !== row.owningModule) {
      throw new Error(
        `template "${templateId}" registers as owned by ${owningModule}, but the matrix says ${row.owningModule}`,
      );
    }
    if (audience !== row.audience) {
      throw new Error(
        `template "${templateId}" registers audience "${audience}", but the matrix says "${row.audience}"`,
      );
    }
    this.#templates.set(templateId, template);
  }

  get(templateId: string): TemplateRegistration {
    const template = this.#templates.get(templateId);
    if (!template) throw new TemplateNotRegistered(templateId);
    return template;
  }

  has(templateId: string): boolean {
    return this.#templates.has(templateId);
  }

  list(): TemplateRegistration[] {
    return [...this.#templates.values()].sort((a, b) => (a.templateId < b.templateId ? -1 : 1));
  }

  row(templateId: string): MatrixRow {
    return matrixRow(this.get(templateId).templateId) as MatrixRow;
  }
}

/** Removes the field groups that the document may not carry. With `strict`, throws instead, to test the builders. */
export function enforceExportPayload<Value>(
  registry: TemplateRegistry,
  templateId: string,
  offered: Readonly<Record<string, Value>>,
  { strict = false }: { strict?: boolean } = {},
): { payload: Record<string, Value>; stripped: string[] } {
  const granted = new Set<string>(registry.row(templateId).groups);
  const stripped = Object.keys(offered).filter((group) => !granted.has(group));
  if (strict && stripped.length > 0) throw new ExportDenied(templateId, stripped);
  const kept = Object.entries(offered).filter(([group]) => granted.has(group));
  return { payload: Object.fromEntries(kept), stripped };
}
