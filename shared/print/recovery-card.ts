export interface RecoveryCardDocument {
  'recovery-card': {
    payload: Record<never, never>;
    params: {
      teacherName: string;
      schoolName: string;
      printedAt: string;
      /** When the current passphrase was set. */
      issuedAt: string;
      dataDir: string;
      deliveryKind?: string;
    };
  };
}
