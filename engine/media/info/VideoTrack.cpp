#include "VideoTrack.h"

extern "C" {
#include <libavcodec/bsf.h>
#include <libavformat/avformat.h>
}

namespace tonvale {

std::unique_ptr<VideoTrack> VideoTrack::open(AVFormatContext& container) {
    const int index = av_find_best_stream(&container, AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (index < 0)
        return nullptr;
    const AVStream& stream = *container.streams[index];
    const AVBitStreamFilter* type = av_bsf_get_by_name("h264_mp4toannexb");
    std::unique_ptr<VideoTrack> track(new VideoTrack);
    if (stream.codecpar->codec_id != AV_CODEC_ID_H264 || !type || av_bsf_alloc(type, &track->filter_) < 0 ||
        avcodec_parameters_copy(track->filter_->par_in, stream.codecpar) < 0)
        return nullptr;
    track->filter_->time_base_in = stream.time_base;
    if (av_bsf_init(track->filter_) < 0)
        return nullptr;

    const AVCodecParameters& codec = *track->filter_->par_out;
    track->streamIndex_ = index;
    track->description_ = {fourCC("H264"),
                           {codec.extradata, codec.extradata + codec.extradata_size},
                           uint32_t(codec.width),
                           uint32_t(codec.height)};
    return track;
}

VideoTrack::~VideoTrack() {
    av_bsf_free(&filter_);
}

void VideoTrack::add(AVPacket& packet) {
    // Ten seconds: where the sound ends earlier, the last pictures are enough.
    constexpr size_t mostWaiting = 250;
    if (av_bsf_send_packet(filter_, &packet) < 0)
        return;
    while (av_bsf_receive_packet(filter_, &packet) >= 0) {
        const int64_t time = packet.pts != AV_NOPTS_VALUE ? packet.pts : packet.dts;
        MediaFrame& frame = waiting_.emplace_back();
        frame.kind = MediaFrame::Kind::video;
        frame.data.assign(packet.data, packet.data + packet.size);
        frame.timeMs = av_rescale_q(time, filter_->time_base_out, {1, 1000});
        av_packet_unref(&packet);
        if (waiting_.size() > mostWaiting)
            waiting_.pop_front();
    }
}

bool VideoTrack::take(MediaFrame& frame) {
    if (waiting_.empty())
        return false;
    frame = std::move(waiting_.front());
    frame.timeMs -= origin_;
    waiting_.pop_front();
    return true;
}

} // namespace tonvale
