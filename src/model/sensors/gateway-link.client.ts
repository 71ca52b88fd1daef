import { when } from 'mobx';
import { newId } from '../../platform/ids';
import { remote, server, subscribe } from '../../platform/server.client';
import type { gatewaySignalMethods } from './gateway-signals.server';

const { webRTCProxy } = remote<typeof gatewaySignalMethods>();

/** What a gateway says to a page that has called it. */
interface GatewaySignal {
  transactionId?: string;
  type?: string;
  answer?: string;
  icecandidate?: string;
}

/** Without a host both ends find each other only in the local network. */
const { STUN_HOST } = import.meta.env;
const configuration: RTCConfiguration = STUN_HOST ? { iceServers: [{ urls: `stun:${STUN_HOST}:19302` }] } : {};

const logged = (error: unknown) => console.error(error);

/**
 * A direct link to one gateway, over which its readings come without a way round through the server. Nobody looks after it:
 * without a connection it stays silent.
 */
export class WebRTCBrowserDDP {
  readonly gatewayName: string;
  /** Hears each message. Set it before the link opens. */
  onData: ((text: string) => void) | undefined;

  private peer: RTCPeerConnection | undefined;
  private transactionId = newId();
  /** What came before the answer that it belongs to. */
  private early: RTCIceCandidateInit[] = [];
  private isListening = false;

  constructor({ gatewayName }: { gatewayName: string }) {
    this.gatewayName = gatewayName;
  }

  async createLocalOffer(): Promise<void> {
    this.transactionId = newId();
    this.early = [];
    this.peer?.close();
    const peer = new RTCPeerConnection(configuration);
    this.peer = peer;
    peer.onicecandidate = this.onIceCandidate;
    this.createSendChannel();
    try {
      const offer = await peer.createOffer();
      await peer.setLocalDescription(offer);
      await this.listenForAnswer();
      await this.sendLocalOfferToRemoteClient(offer);
    } catch (error) {
      logged(error);
    }
  }

  establishGatewayConnection = (): Promise<void> => this.createLocalOffer();

  createSendChannel(): void {
    const channel = this.peer?.createDataChannel('sendDataChannel');
    channel?.addEventListener('message', ({ data }) => this.onData?.(data));
  }

  async sendLocalOfferToRemoteClient(offer: RTCSessionDescriptionInit): Promise<void> {
    const { gatewayName, transactionId } = this;
    await webRTCProxy({ gatewayName, transactionId, type: 'offer', offer: JSON.stringify(offer) });
  }

  async sendLocalICECandidateToRemoteClient(candidate: RTCIceCandidate): Promise<void> {
    const { gatewayName, transactionId } = this;
    const icecandidate = JSON.stringify(candidate);
    await webRTCProxy({ gatewayName, transactionId, type: 'icecandidate', icecandidate, from: 'user' });
  }

  /** Fulfilled when nothing that the gateway says is missed any more. */
  async listenForAnswer(): Promise<void> {
    if (this.isListening) return;
    this.isListening = true;
    server().onFeed<GatewaySignal>('webRTCAnswersFromGateways', (said) => {
      // Each page of a coach hears the answers to all of them.
      if (said.transactionId !== this.transactionId) return;
      if (said.type === 'answer') this.receiveAnswer(said).catch(logged);
      if (said.type === 'icecandidate') this.receiveRemoteICECandidate(said).catch(logged);
    });
    const subscription = subscribe('webRTCAnswersFromGateways');
    await when(() => subscription.ready || subscription.failure !== undefined);
  }

  /** The last one is empty. */
  onIceCandidate = ({ candidate }: Pick<RTCPeerConnectionIceEvent, 'candidate'>): void => {
    if (candidate) this.sendLocalICECandidateToRemoteClient(candidate).catch(logged);
  };

  async receiveRemoteICECandidate({ icecandidate }: GatewaySignal): Promise<void> {
    const candidate: RTCIceCandidateInit = JSON.parse(icecandidate ?? '{}');
    if (this.peer?.remoteDescription) await this.peer.addIceCandidate(candidate);
    else this.early.push(candidate);
  }

  private async receiveAnswer({ answer }: GatewaySignal): Promise<void> {
    await this.peer?.setRemoteDescription(JSON.parse(answer ?? '{}'));
    for (const candidate of this.early.splice(0)) await this.peer?.addIceCandidate(candidate);
  }
}
