// Prints the weight tables of the QEN debayer methods:
//     g++ -O3 -march=native scripts/makeQenWeights.cpp -o /tmp/weights && /tmp/weights > nodes/debayer/qen/QenWeights.inc
//
// An entry is the mean of V^3 / (V^3 + H^3) over all vertical and horizontal measures V and H that fall into its bin.

#include <cmath>
#include <cstddef>
#include <cstdio>
#include <vector>

namespace
{

double binMean(int row, int col, int width)
{
    double sum = 0;
    for (int v = row * width + 1; v <= (row + 1) * width; ++v) {
        const double vertical = double(v) * v * v;
        double lanes[8] = {};
        for (int h = col * width + 1; h <= (col + 1) * width; h += 8)
            for (int lane = 0; lane < 8; ++lane) {
                const double horizontal = double(h + lane) * (h + lane) * (h + lane);
                lanes[lane] += vertical / (vertical + horizontal);
            }
        for (const double lane : lanes)
            sum += lane;
    }
    return sum / width / width;
}

void printTable(int bitDepth, int resolution, const std::vector<double>& finest, int finestSize)
{
    const int size = 1 << resolution;
    const int merged = finestSize / size;
    const double scale = resolution == 4 ? 32768 : 32767;
    std::printf("constexpr std::uint16_t weights%dBit%d[] = {", bitDepth, resolution);
    for (int row = 0; row < size; ++row)
        for (int col = 0; col < size; ++col) {
            double sum = 0;
            for (int y = row * merged; y < (row + 1) * merged; ++y)
                for (int x = col * merged; x < (col + 1) * merged; ++x)
                    sum += finest[std::size_t(y) * finestSize + x];
            const int entry = int(std::floor(scale * sum / merged / merged + 0.5));
            std::printf("%s%d,", (row * size + col) % 16 ? " " : "\n    ", entry);
        }
    std::printf("\n};\n");
}

}

int main()
{
    constexpr int finestSize = 64;
    std::printf("// Made by scripts/makeQenWeights.cpp.\n");
    for (const int bitDepth : {12, 16}) {
        // Mirrored entries add up to exactly 1, and those on the diagonal are exactly one half.
        std::vector<double> finest(finestSize * finestSize, 0.5);
        for (int row = 0; row < finestSize; ++row)
            for (int col = row + 1; col < finestSize; ++col) {
                const double mean = binMean(row, col, (1 << bitDepth) / finestSize);
                finest[std::size_t(row) * finestSize + col] = mean;
                finest[std::size_t(col) * finestSize + row] = 1 - mean;
            }
        for (const int resolution : {4, 5, 6})
            printTable(bitDepth, resolution, finest, finestSize);
    }
}
