interface ImportMeta {
  /** Settings of the operator that the client was built with. */
  readonly env: {
    readonly APP_STORE_URL?: string;
    readonly PLAY_STORE_URL?: string;
    readonly SHOW_DEMO?: string;
    /** Of the phone app alone. */
    readonly SERVER_URL?: string;
    readonly LIVE_HEART_RATE_ACCOUNT_ID?: string;
    readonly LIVE_EMG_TRANSMITTER?: string;
    readonly STUN_HOST?: string;
    readonly BIOMETRICS_API_URL?: string;
  };
}
