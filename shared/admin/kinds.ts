export const MONEY_KINDS = ['charge', 'payment', 'adjustment', 'waiver', 'refund'] as const;
export type MoneyKind = (typeof MONEY_KINDS)[number];

export const PAYMENT_METHODS = ['cash', 'check', 'online'] as const;
export type PaymentMethod = (typeof PAYMENT_METHODS)[number];

/** How often a to-do comes back. */
export const RECURRENCES = ['weekly', 'monthly'] as const;
export type Recurrence = (typeof RECURRENCES)[number];

/** The teacher can have to-dos made from dates on other screens. These are the kinds of such dates. */
export const GENERATED_SOURCES = [
  'contact',
  'conference',
  'behavior',
  'support',
  'form',
  'deadline',
  'grading-period',
] as const;
export type GeneratedSource = (typeof GENERATED_SOURCES)[number];

export const TODO_SOURCES = ['manual', ...GENERATED_SOURCES, 'insight'] as const;
export type TodoSource = (typeof TODO_SOURCES)[number];
