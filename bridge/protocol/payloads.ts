export type NotifyShowPayload = { title: string; body: string; document_id: string | null };
export type NotifyActivatePayload = { document_id: string | null };

export type GscAuthorizeRequest = { client_id: string; scope: string; auth_endpoint: string };
export type GscAuthorizeResult = { code: string; code_verifier: string; redirect_uri: string };

export type ImportEntry = { chemin: string; nom: string; taille: number };
export type ImportFolderChoice = { annule: boolean; entrees: ImportEntry[]; plafond_atteint: boolean };
export type ImportFileContent = { base64: string };

export type UpdateAnnouncement = { version: string | null; notes: string[] };

export type InstallFailureReason = 'annulee' | 'refusee' | 'occupe' | 'sans_pkexec' | 'sans_gestionnaire' | 'echec';
export type UpdateInstallState = { etat: 'installation' } | { etat: 'echec'; motif: InstallFailureReason };
